import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { type } from './test-form';
import { create, openForm, startWithServer, waitForForm } from './test-server-form';

/** Closes all screens, syncs, and opens the last address again. */
function sync(): void {
  app.controller.clean({ disposeAll: true });
  app.data.declareModels();
  app.events.trigger('app:sync:complete');
  app.navigation.history.restore();
  app.router.refresh();
}

test('the user can copy what they have written in forms that can no longer open, and continues in the others', async () => {
  await startWithServer('closedForms');
  app.alert.init();
  const id = await create('Accounts', { name: 'Bakery' });
  const listTexts = () =>
    Array.from(document.querySelectorAll('.alert li'), ({ textContent }) => textContent);
  const close = () => app.controller.clean({ disposeAll: true });
  const write = async (address: string, field: string, text: string) => {
    await openForm(address);
    type(field, text);
    close();
  };
  await write(`Accounts/${id}/edit`, 'name', 'Mill');
  await write('Cases/create', 'name', 'Cold oven');
  await write('Tasks/create', 'name', 'Call the mill');
  await openForm('Contacts/create');
  type('last_name', 'Miller');

  delete app.metadata.get().modules_info?.Tasks;
  app.user.set({ acl: { Cases: { create: 'no' } } });
  sync();
  await expect.poll(listTexts).toEqual(['Subject: Cold oven', 'Subject: Call the mill']);
  expect((await waitForForm()).record.get('last_name')).toBe('Miller');

  document.querySelector<HTMLElement>('.alert--warning .alert__close')?.click();
  const isReady = new Promise<void>((resolve) => app.events.once('app:view:ready', resolve));
  sync();
  await isReady;
  expect(listTexts()).toEqual([]);
  close();
  expect((await openForm(`Accounts/${id}/edit`)).record.get('name')).toBe('Mill');
});
