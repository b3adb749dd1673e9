/*
 * Runs configure for native and web apps and checks two results: how often the sign-in is asked to
 * change servers, and which address the controller gets. The fake sign-in succeeds each time, so
 * navigation is reached in every row.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { configure } from './configure';

beforeEach(() => {
  Object.assign(app, {
    controller: { navigate: vi.fn() },
    loginManager: {
      reconfigure: vi.fn(async () => true),
      isServerOfLink: (url: string) => url !== 'left.example',
    },
    router: { DEFAULT_ROUTE: 'Search' },
  });
});

// A pageUrl of "#" leaves an empty address, so "Search" opens. On the web it also makes configure
// ask for a server although serverUrl is empty, which gives the last row its one call.
test.each([
  { isNative: true, serverUrl: '', pageUrl: '#', opens: 'Search', reconfigures: 0 },
  { isNative: true, serverUrl: 'crm.example', pageUrl: '#Leads', opens: 'Leads', reconfigures: 1 },
  // The user has stayed at their own server.
  { isNative: true, serverUrl: 'left.example', pageUrl: '#Leads/l1', opens: 'Search', reconfigures: 1 },
  { isNative: false, serverUrl: 'left.example', pageUrl: '#Leads/l1', opens: 'Leads/l1', reconfigures: 1 },
  { isNative: false, serverUrl: '', pageUrl: '#Leads', opens: 'Leads', reconfigures: 0 },
  { isNative: false, serverUrl: '', pageUrl: '#', opens: 'Search', reconfigures: 1 },
])('a link with $serverUrl$pageUrl opens $opens (native: $isNative)', async (row) => {
  app.isNative = row.isNative;
  const { serverUrl, pageUrl } = row;
  await configure({ serverUrl, pageUrl, loginName: '', ssoOption: '', useHttps: '' });
  expect(app.loginManager.reconfigure).toHaveBeenCalledTimes(row.reconfigures);
  expect(app.controller.navigate).toHaveBeenCalledWith(expect.objectContaining({ url: row.opens }));
});
