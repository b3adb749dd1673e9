/*
 * Checks the corrections to a user's modules and rights, first by calling them directly and then
 * through the server's responses. Each test starts with its own copy of the metadata, because
 * hiding the shared inbox changes it. The direct tests enter as a user with given rights and
 * compare the module list, rights and metadata that result.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startApp } from '../../test-app';
import { app } from '../app';
import { MetadataManager } from '../metadata/metadata-manager';
import type { AccessMap } from './access-map';
import { hacks } from './hacks';
import { User } from './user';

const metadata = {
  modules: { Accounts: {}, Tags: {}, Users: {}, zulo_Inbox: {} },
  modules_info: { zulo_Inbox: { visible: true } },
};

beforeEach(() => {
  app.metadata = new MetadataManager();
  Object.assign(app.metadata.get(), structuredClone(metadata));
});

function enter(acl: AccessMap, modules: string[]) {
  app.user = new User({ acl, module_list: modules });
  // The list must be corrected first. Otherwise 'Forums' would still be in it, count as a known
  // module and keep its `view` right.
  hacks.hackModuleList();
  hacks.hackAcls();
}

test('hides the shared inbox from users without rights on it, and modules that the app does not know', () => {
  enter({ Accounts: {}, Forums: { view: 'yes' } }, ['Accounts', 'Forums', 'Users']);
  expect(app.user.get('module_list')).toEqual(['Accounts', 'Users', 'Tags']);
  expect(app.metadata.getModules()).not.toHaveProperty('zulo_Inbox');
  expect(app.metadata.getModuleNames({ filter: 'visible' })).toEqual([]);
  expect(app.user.getAcls()).toMatchObject({ Accounts: {}, Forums: { access: 'no', view: 'no' } });
});

test('shows the shared inbox to the next user who has rights on it, at its place', () => {
  enter({ Accounts: {} }, ['Accounts']);
  enter({ zulo_Inbox: {} }, ['zulo_Inbox', 'Accounts']);
  expect(app.metadata.get()).toEqual(metadata);
  expect(app.user.get('module_list')).toEqual(['zulo_Inbox', 'Accounts', 'Tags']);
});

test('lets every user read tags, and no user delete colleagues or administer the shared inbox', () => {
  enter({ Tags: { access: 'no', list: 'no', edit: 'no' }, Users: {}, zulo_Inbox: {} }, ['Users']);
  // `Tags` isn't added here, because the user's rights already have an entry for it. The inbox is
  // added, as the user has rights on it.
  expect(app.user.get('module_list')).toEqual(['Users', 'zulo_Inbox']);
  // The entry for `Tags` contains `access`, so `access` and `list` are dropped and only the denied
  // `edit` remains.
  expect(app.user.getAcls()).toEqual({
    Tags: { edit: 'no' },
    Users: { delete: 'no', fields: { status: { create: 'no', write: 'no' } } },
    zulo_Inbox: { create: 'no', admin: 'no' },
  });
});

test('corrects every response about the user, and keeps the result for the next start', async () => {
  const network = startApp();
  const saveUser = vi.fn();
  Object.assign(app, { hacks, userCache: { saveUser }, isSynced: true });
  const acl = { Users: { delete: 'yes' }, Forums: { view: 'yes' }, zulo_Inbox: {} };
  const current_user = { acl, module_list: ['Accounts', 'Forums'], _hash: 'a' };
  // A function, so that each comparison reads the rights as they are after the latest response.
  const getRights = () => [
    app.user.get('module_list'),
    app.acl.hasAccess('delete', 'Users'),
    app.acl.hasAccess('view', 'Forums'),
  ];
  const corrected = [['Accounts', 'zulo_Inbox', 'Tags'], false, false];

  app.user.load();
  await network.last('me').answer({ current_user });
  expect(getRights()).toEqual(corrected);
  app.user.updateProfile({ phone: '1' });
  // This response brings the uncorrected rights again, so they must be corrected anew and not only
  // after loading.
  await network.last('me').answer({ current_user: { ...current_user, _hash: 'b' } });
  expect(getRights()).toEqual(corrected);
  app.user.updatePreferences({ datepref: 'd.m.Y' });
  await network.last('me/preferences').answer({ datepref: 'd.m.Y', timepref: 'H:i', _hash: 'c' });
  expect(app.user.attributes).toMatchObject({ _hash: 'c', preferences: { datepref: 'd.m.Y' } });
  expect(app.cache.get('userpref:hash')).toBe('c');
  // One save for each of the three responses, including the one that holds only preferences.
  expect(saveUser).toHaveBeenCalledTimes(3);
  Object.assign(app, { isSynced: false });
});
