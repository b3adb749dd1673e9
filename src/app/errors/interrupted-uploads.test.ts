import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { describeUser } from '../navigation/navigation-history';
import { noteUpload, tellOfInterruptedUploads } from './interrupted-uploads';

const upload = { module: 'Documents', id: 'd1', field: 'filename', fileName: 'plan.txt' };

test.each([
  ['has the file', 200, { id: 'd1', filename: 'plan.txt' }, 0, 0],
  ['never got the record', 404, { error: 'not_found' }, 1, 0],
  ['no longer lets the user see the record', 403, { error: 'not_authorized' }, 1, 0],
  ['fails, so the next start asks again', 500, { error: 'fatal_error' }, 0, 1],
])('after an interrupted save, the server %s', async (_what, status, answer, alerts, requests) => {
  const network = startApp();
  const value = [{ ...upload, user: describeUser() }];
  app.settingsStore.setSetting({ store: 'settings', name: 'uploads', value });
  const telling = tellOfInterruptedUploads();
  await network.answer('Documents/d1?', answer, status);
  await telling;
  expect(app.alert.show).toHaveBeenCalledTimes(alerts);
  tellOfInterruptedUploads();
  expect(network.sent).toHaveLength(requests);
});

test('a file that is still being saved counts as interrupted only after the app was closed', () => {
  const network = startApp();
  noteUpload(upload);
  tellOfInterruptedUploads();
  expect(network.sent).toHaveLength(0);
});

test('only the user who was saving the file is told, also if somebody else has signed in before', async () => {
  const network = startApp({ user: { id: 'max' } });
  const value = [{ ...upload, id: 'd2', user: describeUser('sally') }];
  app.settingsStore.setSetting({ store: 'settings', name: 'uploads', value });
  await tellOfInterruptedUploads();
  expect(network.sent).toHaveLength(0);
  app.user.set({ id: 'sally' });
  const telling = tellOfInterruptedUploads();
  await network.answer('Documents/d2?', { error: 'not_found' }, 404);
  await telling;
  expect(app.alert.show).toHaveBeenCalledOnce();
});
