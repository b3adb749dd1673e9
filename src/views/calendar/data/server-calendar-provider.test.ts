import { expect, test } from 'vitest';
import { startApp } from '../../../test-app';
import { RequestTracker } from './request-tracker';
import { ServerCalendarProvider } from './server-calendar-provider';

test('lets extensions ask the server for the available calendars', async () => {
  const network = startApp();
  const provider = new ServerCalendarProvider(new RequestTracker());
  const definitions = provider.getCalendarDefs([{ id: 'x', calendarId: 'c1', assigned_user_id: 'sally' }]);
  const { body } = await network.next('Calendar/getCalendarDefs');
  expect(JSON.parse(String(body))).toEqual({ calendars: [{ id: 'x', calendarId: 'c1', userId: 'sally' }] });
  await network.answer('Calendar/getCalendarDefs', { c1: { color: 'red' } });
  expect(await definitions).toEqual({ c1: { color: 'red' } });

  const modules = provider.loadModules();
  await network.answer('Calendar/modules', ['Calls']);
  expect(await modules).toEqual(['Calls']);
});
