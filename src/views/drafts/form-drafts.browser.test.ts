import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { readSetting, removeSettings } from '../../app/stores/general-settings';
import { untilIdle } from '../../app/utils/page';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import { logout } from '../../login/logout';
import { TarvoView } from '../../ui/tarvo-view';
import type { EditView } from '../edit/edit-view';
import { getInput, type, writeText } from '../edit/test-form';
import { create, openForm, read, sendAsColleague, waitForForm } from '../edit/test-server-form';
import { fileStore, files, limitRequests, pause, readDevice, restart, startOnPhone } from './test-phone';

let network: FaultyNetwork;

const getAddress = () => app.navigation.history.getCurrentUrl();

async function choosePicture(): Promise<void> {
  const input = document.querySelector<HTMLInputElement>('.input_upload');
  const chosen = new DataTransfer();
  const pixel = Uint8Array.from(atob('R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='), (x) => x.charCodeAt(0));
  chosen.items.add(new File([pixel], 'portrait.gif', { type: 'image/gif' }));
  if (input) input.files = chosen.files;
  input?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  input?.dispatchEvent(new Event('change', { bubbles: true }));
}

beforeEach(async () => {
  network = await startOnPhone('formDrafts');
});

afterEach(() => app.router.stop());

test('a form returns with its file, the text being typed and that of the screen above, and is saved once', async () => {
  const { record } = await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await choosePicture();
  // The phone may take the chosen file back as soon as the app has it.
  await expect.poll(() => files.size).toBe(1);
  await writeText('Description', 'Wants a quote');
  await pause();
  expect(record.get('description')).toBeFalsy();

  await restart();
  const { record: same } = await waitForForm();
  expect(getAddress()).toBe('#Contacts/create');
  expect(same.attributes).toMatchObject({ last_name: 'Albatross', description: 'Wants a quote' });
  type('first_name', 'Ann');
  await pause();
  expect(same.get('first_name')).toBeFalsy();
  expect(document.activeElement).toBe(getInput('first_name'));

  // It ends neither because the form has it, nor because the app is closed again.
  await restart();
  const last = await waitForForm();
  expect(last.record.get('first_name')).toBe('Ann');
  expect(last.form.getChosenFile('picture')).toBeDefined();
  expect(await last.form.save()).toEqual({ result: 'saved' });
  const saved = await read(`Contacts/${last.record.id}`);
  expect(saved).toMatchObject({ first_name: 'Ann', description: 'Wants a quote' });
  expect(saved.picture).toBeTruthy();
  await expect.poll(readDevice).toBe('[[]]');
  expect(files.size).toBe(0);
  await restart();
  expect(getAddress()).not.toContain('create');
});

test('the form in a process returns before the app has loaded the area of its record', async () => {
  const quote = { module: 'Quotes', recordId: 'quote-1', required: [], readonly: [], actions: [] };
  await Promise.all([app.areas.load('processes'), app.areas.load('quotes')]);
  await openForm('zulo_Inbox/i1/f1/edit', { case: quote, record: { id: 'quote-1', _module: 'Quotes' } });
  type('name', 'Oven');
  await pause();
  await restart();
  expect((await waitForForm()).record.get('name')).toBe('Oven');
});

test('a form that fails to open leads to the start screen, and returns once it works again', async () => {
  class BrokenView extends TarvoView {
    override initialize(): void {
      throw new Error('This screen is broken.');
    }
  }
  const onFailure = vi.fn((event: PromiseRejectionEvent) => event.preventDefault());
  window.addEventListener('unhandledrejection', onFailure);
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  const form = { baseType: 'edit', module: 'Contacts' };
  for (const [broken, text] of [
    [[form], 'Recently viewed'],
    [[form, { baseType: 'list', module: 'Search' }], 'Try again'],
  ] as const) {
    await pause();
    await restart('max', async () => {
      for (const place of broken) app.customizationApi.register(BrokenView, place);
      await app.drafts?.comeBack();
    });
    await expect.element(page.getByText(text)).toBeVisible();
    expect(getAddress()).toBe('#Search');
  }
  await expect.poll(() => onFailure).toHaveBeenCalledTimes(3);
  window.removeEventListener('unhandledrejection', onFailure);
  await pause();
  await restart();
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
});

test('the first draft on a device survives if the phone only answers once before it closes the app', async () => {
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await app.drafts?.prepare();
  limitRequests(1);
  await pause();
  await restart();
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
});

test('a form returns although its user has left the app for the password before they sign in', async () => {
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await pause();
  await restart('max', async () => {
    await pause();
    await app.drafts?.comeBack();
  });
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
});

test('a draft waits in its form if the phone has not stored that there is one', async () => {
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await pause();
  await restart('max', async () => {
    removeSettings('hasDrafts');
    await app.drafts?.prepare();
  });
  const { record } = await openForm('Contacts/create');
  expect(record.get('last_name')).toBe('Albatross');
  expect(readSetting('hasDrafts')).toBe(true);
});

test('the latest text is written next, even if earlier ones still wait for the phone', async () => {
  await openForm('Contacts/create');
  await pause();
  limitRequests(2);
  for (const name of ['Alb', 'Albat', 'Albatross']) {
    type('last_name', name);
    app.drafts?.write();
  }
  await pause();
  await restart();
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
});

test('text is written while the phone still copies a photo', async () => {
  vi.spyOn(fileStore, 'saveFile').mockReturnValueOnce(new Promise(() => {}));
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await choosePicture();
  await expect.poll(readDevice).toContain('portrait.');
});

test('a draft whose photo the phone reads slowly waits in its form', async () => {
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await choosePicture();
  await expect.poll(() => files.size).toBe(1);
  await pause();
  const { getFile } = fileStore;
  let readOn = () => {};
  const slowly = new Promise<void>((resolve) => {
    readOn = resolve;
  });
  vi.spyOn(fileStore, 'getFile').mockImplementationOnce((file) => slowly.then(() => getFile(file)));
  await restart('max', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
    const start = app.drafts?.comeBack().catch(() => {});
    await untilIdle();
    vi.advanceTimersByTime(5000);
    vi.useRealTimers();
    await start;
  });
  expect(getAddress()).not.toContain('create');
  readOn();
  await expect.poll(() => app.drafts?.getAll('max').size).toBe(1);
  const { form, record } = await openForm('Contacts/create');
  expect(record.get('last_name')).toBe('Albatross');
  expect(form.getChosenFile('picture')).toBeDefined();
});

test('the text of a deleted record returns until the user has closed it', async () => {
  const id = await create('Contacts', { last_name: 'Albatross' });
  await openForm(`Contacts/${id}/edit`);
  type('last_name', 'Heron');
  await pause();
  await sendAsColleague('DELETE', `Contacts/${id}`, {});
  const listTexts = () => document.querySelectorAll('.alert li').length;
  for (const _start of ['first', 'second']) {
    await restart();
    await expect.poll(listTexts).toBe(1);
    await pause();
  }
  document.querySelector<HTMLElement>('.alert__close')?.click();
  await expect.poll(readDevice).toBe('[[]]');
});

test('if the app is closed before the answer to a save arrives, saving again creates no second record', async () => {
  const { form } = await openForm('Contacts/create');
  type('last_name', 'Albatross');
  network.failWrite('answer lost');
  form.save();
  await expect.poll(() => network.failures).toBe(1);
  await restart();
  const { form: same } = await waitForForm();
  type('first_name', 'Ann');
  expect(await same.save()).toEqual({ result: 'saved' });
  const { records } = await read('Contacts', { filter: [{ last_name: 'Albatross' }] });
  expect(records).toEqual([expect.objectContaining({ first_name: 'Ann' })]);
});

test.each([
  ['the user discards it', (form: EditView) => form.discardChanges()],
  ['the user signs out', () => logout()],
  ['the user signs out, and the next one starts from scratch', () => logout({ clear: true })],
])('a draft ends when %s', async (_when, end) => {
  const { form } = await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await pause();
  expect(await readDevice()).toContain('Albatross');
  Object.assign(app, { localFileStore: { clearViewerCache: async () => {} } });
  app.events.on('app:logout', () => app.controller.clean({ disposeAll: true }));
  app.events.register('app:logout', app);
  await end(form);
  await expect.poll(readDevice).toBe('[[]]');
  expect(app.drafts?.getAll('max').size).toBe(0);
});

test('a draft waits for its user while somebody else works with the phone', async () => {
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await pause();
  await restart('sally');
  expect(getAddress()).not.toContain('create');
  expect((await openForm('Contacts/create')).record.get('last_name')).toBeFalsy();
  type('last_name', 'Gull');
  await pause();
  await restart();
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
});

test('a draft returns when its server has begun to use HTTPS, and when the user says that the server has moved', async () => {
  const { siteUrl } = app.config;
  const startAt = async (address: string, signIn = async () => app.drafts?.comeBack()) => {
    await restart('max', () => {
      app.config.siteUrl = address;
      return signIn();
    });
    return getAddress();
  };
  await startAt('http://crm.example');
  await openForm('Contacts/create');
  type('last_name', 'Albatross');
  await pause();
  expect(await startAt('https://crm.example')).toContain('create');
  expect(await startAt('https://new.example')).not.toContain('create');
  const follow = async () => {
    expect(await app.drafts?.hasAt('other.example')).toBe(false);
    expect(await app.drafts?.hasAt('crm.example')).toBe(true);
    await app.drafts?.followServer('crm.example');
    await app.drafts?.comeBack();
  };
  expect(await startAt('https://new.example', follow)).toContain('create');
  expect((await waitForForm()).record.get('last_name')).toBe('Albatross');
  app.config.siteUrl = siteUrl;
});

test('the device never has a password, and tells the user which file it no longer has', async () => {
  const { record } = await openForm('Contacts/create');
  Object.assign(app.metadata.getModule('Contacts', 'fields') ?? {}, {
    secret: { name: 'secret', type: 'password' },
  });
  type('last_name', 'Albatross');
  record.set('secret', 'hush');
  await choosePicture();
  await expect.poll(() => files.size).toBe(1);
  await pause();
  expect(await readDevice()).not.toContain('hush');
  files.clear();
  await restart();
  const { form, record: same } = await waitForForm();
  expect(same.get('last_name')).toBe('Albatross');
  expect(form.getChosenFile('picture')).toBeUndefined();
  expect(same.get('picture')).toBeFalsy();
  await expect.element(page.getByText('portrait')).toBeVisible();
});
