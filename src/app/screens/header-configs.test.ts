import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setUpApp } from '../../framework/records/test-app';
import { getHeaderConfig, type HeaderSubject } from './header-configs';

const readOnly = 'Teams';

beforeEach(() => {
  setUpApp();
  Object.assign(app, {
    acl: { hasAccess: (_action: string, module: string) => module !== readOnly },
    api: { isAuthenticated: () => true },
    isSynced: false,
    lang: {
      get: (label: string, _module?: string, names: string[] = []) => [label, ...names].join(' '),
      getModuleName: (module: string, { plural = false } = {}) =>
        plural ? `all ${module}` : `one ${module}`,
    },
  });
});

const contact = { module: 'Contacts', parentModule: 'Accounts', link: 'contacts' };

test.each<[string, HeaderSubject, string, buttons: string]>([
  ['a list', { baseType: 'list', module: 'Calls' }, 'all Calls', 'mainMenu rightMenu'],
  [
    'a related list',
    { baseType: 'list', ...contact },
    'LBL_RELATED_MODULE_PLURAL all Contacts',
    'back mainMenu rightMenu',
  ],
  ['a read-only list', { baseType: 'list', module: 'Teams' }, 'all Teams', 'mainMenu'],
  [
    'the search',
    { baseType: 'list', module: 'Search' },
    'LBL_MOBILE_GLOBAL_SEARCH',
    'mainMenu rightMenu search',
  ],
  ['a record', { baseType: 'detail', module: 'Calls' }, 'one Calls', 'back mainMenu rightMenu'],
  [
    'a related record',
    { baseType: 'detail', ...contact },
    'LBL_RELATED_MODULE one Contacts',
    'back mainMenu rightMenu',
  ],
  ['a log entry', { baseType: 'detail', module: 'TxLog' }, 'LBL_TX_LOG_DETAIL', 'cancel'],
  ['a change', { baseType: 'edit', module: 'Calls' }, 'LBL_EDIT one Calls', 'cancel save'],
  ['a forbidden change', { baseType: 'edit', module: readOnly }, 'one Teams', 'cancel save'],
  [
    'a new record',
    { baseType: 'edit', module: 'Calls', create: true },
    'LBL_CREATE_MODULE one Calls',
    'cancel save',
  ],
  [
    'a new related record',
    { baseType: 'edit', ...contact, create: true },
    'LBL_CREATE_RELATED one Contacts',
    'cancel save',
  ],
  [
    'a finished call',
    { baseType: 'edit', ...contact, module: 'Calls', create: true, isLoggingCall: true },
    'LBL_CREATE_MODULE one Calls',
    'cancel save',
  ],
  [
    'a selection of several records',
    { baseType: 'selection-list', ...contact },
    'LBL_ASSOC one Contacts',
    'cancel save search',
  ],
  ['the about screen before a server is set', { baseType: 'about', module: 'About' }, 'LNK_ABOUT', 'back'],
])('the header of %s', (_case, subject, title, buttons) => {
  const { title: actual, ...settings } = getHeaderConfig(subject);
  expect(actual).toBe(title);
  const shown = Object.entries(settings).filter(([, isShown]) => isShown);
  expect(
    shown
      .map(([name]) => name)
      .sort()
      .join(' '),
  ).toBe(buttons);
});

test("leaves the header to screens that aren't in the table", () => {
  expect(getHeaderConfig({ baseType: 'map', module: 'Accounts' })).toEqual({});
});
