/*
 * Opens the user form in a browser against a fake network, and checks what it passes on to the
 * rest of the app: a new picture, and the current user's data after a save. The tests answer the
 * requests by hand, so they decide when the form can go on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import userForm from '.';
import { UsersEditView } from './users-edit-view';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(userForm);
});

/**
 * Navigating only starts the request. The form is looked up after the record has been answered.
 */
async function openForm(): Promise<UsersEditView> {
  app.controller.navigate('Users/u1/edit');
  await network.answer('Users/u1', { id: 'u1', last_name: 'Brandt' });
  const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(form instanceof UsersEditView)) throw new Error('There is no form.');
  return form;
}

test("shows the user's new picture in the main menu, too", async () => {
  const form = await openForm();
  // The form announces a new picture only if its record is the current user.
  app.user.set('id', 'u1');
  const tell = vi.spyOn(form, 'propagateComponentAction');
  const fileData = { name: 'me.png', type: 'image/png', binary: new ArrayBuffer(1) };
  form._onFileFieldChange({ name: 'picture', type: 'image' }, { fieldName: 'picture', fileData }, 'prepared');
  // Awaiting this here would never end, because the upload needs the answer given below.
  const storing = form._syncFieldFiles();
  const record = { id: 'u1', picture: 'p2', date_modified: '2026-12-02T10:00:00Z' };
  await network.answer('file/picture', { picture: { name: 'me.png' }, record });
  await storing;
  expect(tell).toHaveBeenCalledWith({ name: 'user:picture:change', options: { pictureId: 'p2' } });
  form.discardChanges();
});

test("after a save the app uses the user's data from the server", async () => {
  // The stub doesn't call its callback, which keeps the save waiting until the test calls it.
  const load = vi.spyOn(app.user, 'load').mockImplementation(() => {});
  const form = await openForm();
  // If an identity service manages the users, it limits what can be edited here.
  form.isIdmInstance = true;
  form.onAfterShow();
  expect(document.querySelector('#alerts')?.textContent).toContain('contact Administrator');

  form.model?.set('last_name', 'Lee');
  const saving = form.save();
  await network.answer('Users/u1', { id: 'u1', last_name: 'Lee' });
  await expect.poll(() => load.mock.calls).toHaveLength(1);
  // It shows the user's name.
  const menu = { render: vi.fn(), $el: form.$el };
  Object.assign(app.tarvo, { mainMenu: menu });
  // Lets `_saveModel` go on to render the menu.
  load.mock.lastCall?.[0]?.();
  expect((await saving).result).toBe('saved');
  expect(menu.render).toHaveBeenCalledOnce();
});
