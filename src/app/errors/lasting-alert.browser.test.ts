import { expect, onTestFinished, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { showFileUploadAlert } from './file-upload-alert';
import { closeNews } from './lasting-alert';
import { addLostLink, addLostRecord, tellOfLostRecord } from './lost-record-alert';
import { TarvoErrorService } from './tarvo-error-service';

test('the message that a change is lost stays when a request fails', () => {
  startScreens();
  app.alert.init();
  tellOfLostRecord({ _module: 'Accounts', id: 'a1', name: 'Bakery' });
  const error = new HttpError({ xhr: { status: 500 }, params: {} });
  new TarvoErrorService().handleHttpError(error);
  const alerts = [...document.querySelectorAll('#alerts > *')].map(({ textContent }) => textContent);
  expect(alerts).toEqual([expect.stringContaining('Internal error'), expect.stringContaining('Bakery')]);
});

test('the message stays while the user reads it, however many screens open', () => {
  startScreens();
  app.alert.init();
  const now = vi.spyOn(Date, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  tellOfLostRecord({ _module: 'Accounts', id: 'a1', name: 'Bakery' });
  const openScreens = (time: number) => {
    now.mockReturnValue(time);
    for (const address of ['Accounts', 'Contacts']) app.controller.navigate(address);
    return document.querySelector('#alerts')?.textContent;
  };
  expect(openScreens(1000)).toContain('Bakery');
  expect(openScreens(9000)).toBe('');
});

test('each of several files that are lost at the same time has its own message with the reason, and only one', () => {
  startScreens();
  app.alert.init();
  for (const status of [413, 415, 413]) {
    const error = new HttpError({ xhr: { status } });
    showFileUploadAlert({ module: 'Notes', id: 'n1', field: 'filename', fileName: 'plan.txt', error });
  }
  const alerts = Array.from(document.querySelectorAll('#alerts > *'), ({ textContent }) => textContent);
  expect(alerts).toEqual([
    expect.stringContaining('This type of file is not supported'),
    expect.stringContaining('The file is too large for the server.'),
  ]);
});

test('the latest of many messages is on the screen', () => {
  startScreens();
  app.alert.init();
  for (let index = 0; index < 30; index += 1) tellOfLostRecord({ _module: 'Accounts', id: `a${index}` });
  const latest = document.querySelector('#alerts > *');
  expect(latest?.getBoundingClientRect().top).toBeGreaterThan(0);
});

test('one message names all records that an exchange has lost, and stays until the user closes it', () => {
  startScreens();
  app.alert.init();
  const now = vi.spyOn(Date, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const read = () => Array.from(document.querySelectorAll('#alerts > *'), ({ textContent }) => textContent);
  addLostRecord({ _module: 'Accounts', id: 'a0', name: 'Bakery' });
  expect(read()).toEqual([expect.stringContaining('Account "Bakery" has since been deleted')]);
  for (let index = 0; index < 60; index += 1)
    addLostRecord({ _module: 'Accounts', id: `a${index}`, name: `Shop ${index}.` });
  addLostLink(app.data.createBean('Contacts', { id: 'c1', last_name: 'Lee' }));
  now.mockReturnValue(60_000);
  for (const address of ['Accounts', 'Contacts', 'Tasks']) app.controller.navigate(address);
  const [links, records = ''] = read();
  expect(links).toContain('Contact "Lee" has since been deleted');
  for (const name of ['Bakery', 'Shop 1.', 'Shop 59.']) expect(records).toContain(name);
  const tops = Array.from(document.querySelectorAll('.alert'), (alert) => alert.getBoundingClientRect().top);
  expect(Math.min(...tops)).toBeGreaterThan(0);
  document.querySelector<HTMLElement>('.alert__list')?.click();
  expect(read()).toEqual([links]);
  // The next user must not read it.
  closeNews();
  expect(read()).toEqual([]);
});
