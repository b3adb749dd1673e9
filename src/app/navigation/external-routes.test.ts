/*
 * Runs addresses through `convertExternalRoute` and compares the resulting routes, one row for
 * each address. The results also depend on the routes, modules and configuration of the app, which
 * is set up anew before each row.
 */
import { beforeEach, expect, test } from 'vitest';
import { convertExternalRoute } from './external-routes';
import { setUpNavigation } from './test-app';

beforeEach(() => {
  setUpNavigation();
});

// In "zulo_Inbox/7/layout/show-case/8", the parts after the module are 7, layout, show-case and 8,
// of which the first and fourth remain. "/Accounts" has an empty module in front of the slash, so
// it gives false.
test.each([
  ['', ''],
  ['activities', 'Activities'],
  ['Settings', 'Settings'],
  ['Home', 'Search'],
  ['Home/d1', 'Dashboards/d1'],
  ['Home/Accounts/4f1c', 'Home/Accounts/4f1c'],
  ['Search/nothing/here', 'Search'],
  ['Dashboards/d1/x1', 'Dashboards/d1/x1'],
  ['bwc/index.php?module=Accounts&action=index', 'Accounts'],
  ['bwc/index.php?module=Accounts&action=DetailView&record=4f1c', 'Accounts/4f1c'],
  ['bwc/index.php?module=Accounts', 'Accounts'],
  ['bwc/index.php?action=index', ''],
  ['bwc/index.php?module=Calls&action=EditView', 'Calls/create'],
  [
    'bwc/index.php?module=Calls&action=EditView&parent_type=Accounts&parent_id=4f1c',
    'Accounts/4f1c/link/calls/create',
  ],
  ['zulo_Inbox/7/layout/show-case/8', 'zulo_Inbox/7/8'],
  ['Accounts/4f1c', 'Accounts/4f1c'],
  ['Accounts/4f1c/edit', 'Accounts/4f1c/edit'],
  ['Accounts/4f1c/layout/activities', 'Accounts'],
  ['Accounts/4f1c/link/contacts', 'Accounts/4f1c/link/contacts'],
  ['Accounts/4f1c/link/contacts/9a2b/edit', 'Accounts/4f1c/link/contacts/9a2b/edit'],
  ['Accounts/4f1c/link/contacts/9a2b/copy', false],
  ['Accounts/create', 'Accounts/create'],
  ['Users/create', 'Users'],
  ['Contacts/vcard-import', false],
  ['Offline/TxLog', 'Offline/TxLog'],
  ['Offline/TxLog/7', 'Offline/TxLog/7'],
  ['Offline/other', false],
  ['/Accounts', false],
])('the address "%s" of the server\'s pages becomes "%s"', (route, expected) => {
  // `toBe` keeps the empty string apart from false, which a check for falsy values would mix up.
  expect(convertExternalRoute(route)).toBe(expected);
});
