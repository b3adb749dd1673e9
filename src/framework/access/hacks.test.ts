import { expect, test } from 'vitest';
import { app } from '../app';
import type { AccessMap } from './access-map';
import { hacks } from './hacks';
import { User } from './user';

function setUp(acl: AccessMap, modules: string[]) {
  const metadata = {
    modules: { Accounts: {}, Tags: {}, Users: {}, zulo_Inbox: {} },
    modules_info: { zulo_Inbox: { visible: true } },
  };
  Object.assign(app, {
    user: new User({ acl, module_list: modules }),
    metadata: { get: () => metadata, getModules: () => metadata.modules },
  });
  hacks.hackModuleList();
  hacks.hackAcls();
  return metadata;
}

test('a user without rights on the shared inbox has neither the inbox nor modules that the app does not know', () => {
  const metadata = setUp({ Accounts: {}, Forums: { view: 'yes' } }, ['Accounts', 'Forums', 'Users']);
  expect(app.user.get('module_list')).toEqual(['Accounts', 'Users', 'Tags']);
  expect(metadata.modules).not.toHaveProperty('zulo_Inbox');
  expect(metadata.modules_info).not.toHaveProperty('zulo_Inbox');
  expect(app.user.getAcls()).toMatchObject({ Accounts: {}, Forums: { access: 'no', view: 'no' } });
});

test('everybody may read tags, nobody may delete colleagues or administer the shared inbox', () => {
  setUp({ Tags: { access: 'no', list: 'no', edit: 'no' }, Users: {}, zulo_Inbox: {} }, ['Users']);
  expect(app.user.get('module_list')).toEqual(['Users', 'zulo_Inbox']);
  expect(app.user.getAcls()).toEqual({
    Tags: { edit: 'no' },
    Users: { delete: 'no', fields: { status: { create: 'no', write: 'no' } } },
    zulo_Inbox: { create: 'no', admin: 'no' },
  });
});
