/*
 * Runs whole stories of signing in, restarting, signing out and opening links or company profiles,
 * and checks which settings, tokens, passwords and server addresses are left. Each test starts
 * with a fresh app and a fake network, shared through `network`, whose requests the test answers
 * by hand. An action that sends a request is therefore started first, then answered, and only then
 * awaited. Sign-in details pass through a temporary configuration that becomes active with
 * `handleLoginSuccess`, so the place of that call in a story decides what is stored.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { readSetting, writeSettings } from '../app/stores/general-settings';
import { SettingsStore, Stores } from '../app/stores/settings-store';
import type { FakeNetwork } from '../framework/api/test-network';
import { app } from '../framework/app';
import type { ManagedConfig } from '../plugins/native-calls';
import { MdmManager } from './mdm-manager';
import { secrets, setUpLogin, signIn, startAgain } from './test-app';
import { saveUser } from './user-cache';

const TOKENS = { access_token: 'access', refresh_token: 'refresh' };

/**
 * `getTokens` answers requests through this variable. A test that sets up another app and then
 * needs tokens must assign the new network here.
 */
let network: FakeNetwork;

beforeEach(() => {
  network = setUpLogin();
});

async function getTokens(): Promise<void> {
  // Not awaited, because the request stays open until the next line answers it.
  app.api.login({ username: 'sally', password: 'secret' });
  await network.last('oauth2/token').answer(TOKENS);
}

describe('a sign-in', () => {
  it('finds the settings of the same user and server again', () => {
    signIn('sally');
    app.loginManager.setSetting('default_view', 'Modules:Accounts');
    signIn('jdoe');
    expect(app.loginManager.getSetting('default_view')).toBeUndefined();
    startAgain();
    // The trailing slash is dropped when the address is completed, so this is the same server as
    // in the first sign-in, and its stored settings are found after the restart.
    signIn('sally', 'https://crm.example/');
    expect(app.loginManager.getSetting('default_view')).toBe('Modules:Accounts');
    // This address has the same id.
    signIn('sally', 'https://tycahuau.evil.example');
    // The stored entry with that id is not merged into the new one, because `isSameUser` compares
    // addresses and names. Relying on the id alone would hand over the settings of crm.example.
    expect(app.loginManager.getSetting('default_view')).toBeUndefined();
  });

  it('keeps the settings when the login screens have asked the server for the first time', () => {
    // No server has been asked yet, so `isIdm` is undefined and becomes part of the id as
    // "undefined". After the later sign-in it is "false", which gives another id. The settings are
    // still found because `isSameSignIn` treats both values alike.
    app.loginManager.setTempSetting({ loginName: 'sally', loginUrl: 'crm.example' });
    app.loginManager.handleLoginSuccess();
    app.loginManager.setSetting('isSecureModeEnabled', true);
    writeSettings({ colorTheme: 2 });
    signIn('sally');
    expect(app.loginManager.getSetting('isSecureModeEnabled')).toBe(true);
    expect(readSetting('colorTheme')).toBe(2);
  });

  it('keeps them also if another user was the first to let it ask', () => {
    app.loginManager.setTempSetting({ loginName: 'sally', loginUrl: 'crm.example' });
    app.loginManager.handleLoginSuccess();
    app.loginManager.setSetting('isSecureModeEnabled', true);
    signIn('jdoe');
    expect(app.loginManager.getSetting('isSecureModeEnabled')).toBeUndefined();
    // The active configuration now belongs to jdoe, so looking only at that one would not be
    // enough. `commitTemp` searches all stored configurations and finds sally's under her first
    // id.
    signIn('sally');
    expect(app.loginManager.getSetting('isSecureModeEnabled')).toBe(true);
  });

  it('keeps what the app has yet to tell the former user about a file that was not saved', () => {
    signIn('sally');
    const uploads = [{ module: 'Notes', id: 'n1', field: 'filename', fileName: 'plan.txt', user: 'sally' }];
    writeSettings({ uploads, colorTheme: 2 });
    signIn('jdoe');
    // The theme is checked beside the uploads to prove that the change of user did clear general
    // settings. The uploads survive although that happened, and each entry names its user.
    expect([readSetting('uploads'), readSetting('colorTheme')]).toEqual([uploads, undefined]);
  });

  it('removes the oldest one when there are too many', () => {
    vi.useFakeTimers();
    const users = ['ann', 'bob', 'cem', 'dee', 'eve', 'fay'];
    for (const user of users) {
      // Gives every sign-in its own time. With equal times, it would not be clear which
      // configuration is the oldest.
      vi.advanceTimersByTime(1000);
      signIn(user);
      app.loginManager.setSetting('default_view', user);
    }
    vi.useRealTimers();
    // The order matters: bob has to be read first. Signing in as ann adds a configuration again,
    // and with a full list that pushes out another one. Six users signed in, and only ann's
    // settings are gone.
    const views = ['bob', 'ann'].map((user) => {
      signIn(user);
      return app.loginManager.getSetting('default_view');
    });
    expect(views).toEqual(['bob', undefined]);
  });

  it('keeps the new one even if the clock of the phone was set back', () => {
    vi.useFakeTimers();
    for (const user of ['ann', 'bob', 'cem', 'dee', 'eve', 'fay']) {
      // Each sign-in seems one second older than the one before, so fay, the last, has the
      // earliest time. Sorting by time alone would drop her configuration at once and leave the
      // active id without an entry.
      vi.setSystemTime(Date.now() - 1000);
      signIn(user);
    }
    vi.useRealTimers();
    expect(app.loginManager.getSetting('loginName')).toBe('fay');
  });

  it('deletes everything of the previous user', async () => {
    signIn('sally');
    for (const store of Object.values(Stores)) {
      // This store is left out, so the test makes no statement about its contents after a change
      // of user.
      if (store === Stores.RELATED_MODULES) continue;
      app.settingsStore.setSetting({ store, name: 'remembered', value: 'by sally' });
    }
    app.cache.set('lang', 'by sally');
    app.cache.set('user', { full_name: 'by sally' });
    app.user.set({ full_name: 'by sally' });
    app.localSecurityManager.storeCredentials('sally', 'by sally');
    const alerts = new Map([['lost_record_a1', 'by sally']]);
    Object.assign(app.alert, { getAll: () => alerts, dismiss: (key: string) => alerts.delete(key) });

    // The same user signs in again first and must find the data. This shows that the deletion
    // below comes from the change of user and not from signing in as such.
    signIn('sally');
    expect(app.cache.get('lang')).toBe('by sally');
    signIn('jdoe');
    // JSON turns a Map into "{}", so the alerts are spread into an array. Otherwise the search for
    // "by sally" would pass even with alerts left over.
    const left = [app.cache.store.getAll(), app.user, [...secrets], [...alerts]];
    expect(JSON.stringify(left)).not.toContain('by sally');
    expect(app.localSecurityManager.isTouchIdForLoginSetup()).toBe(false);
  });

  it('deletes the settings of the previous user later if the app is closed too soon', () => {
    signIn('sally');
    app.settingsStore.setSetting({ store: Stores.LAST_STATE, name: 'remembered', value: 'by sally' });
    // Simulates a phone that still holds the data of user u1 when the app starts again. The user
    // loaded afterwards is u2, so the old state must go once the sync is complete, while the new
    // user's name and attributes stay.
    app.cache.set('user', { id: 'u1' });
    startAgain();
    const jdoe = { id: 'u2', user_name: 'jdoe' };
    app.user.set(jdoe);
    app.loginManager.handleSyncComplete();
    expect(app.cache.get(Stores.LAST_STATE)).toBeUndefined();
    expect(app.loginManager.getSetting('loginName')).toBe('jdoe');
    expect(app.user.attributes).toMatchObject(jdoe);
  });

  it('sends no token to the identity service of the previous server', async () => {
    writeSettings({ 'loginManager:idmConfig': { token_endpoint: 'https://identity.example/token' } });
    signIn('sally');
    startAgain({}, network);
    await getTokens();
    app.api.me('read');
    // The refused request makes the app renew its token, and that renewal is the last request on
    // the network. It must go to crm.example, although an identity service was stored before the
    // sign-in.
    await network.last('/me').answer({ error: 'invalid_grant' }, 401);
    expect(network.last().url).toContain('https://crm.example/rest/v10/oauth2/token');
  });
});

it('never sends the tokens of one server to another, and keeps those of the current one', async () => {
  signIn('sally');
  await getTokens();
  startAgain();
  // Only the name changes, so the server stays the same and the tokens must survive. The next
  // change names another server, and then all three tokens must be gone.
  app.loginManager.applyLoginSettings(app.loginManager.setTempSetting({ loginName: 'jdoe' }));
  expect(app.api.getRefreshToken()).toBe('refresh');
  app.loginManager.applyLoginSettings(app.loginManager.setTempSetting({ loginUrl: 'other.example' }));
  expect([app.api.getOAuthToken(), app.api.getRefreshToken(), app.api.getDownloadToken()]).toEqual([
    null,
    null,
    null,
  ]);
});

it.each([
  ['crm.example', 'refresh'],
  ['other.example', null],
])('after a sign-in at %s, a restart only uses the tokens of the stored server', async (loginUrl, token) => {
  signIn('sally');
  // The settings are applied but not committed, as if the app was closed before it could store the
  // new server. After the restart, crm.example is current again, so tokens that came from
  // other.example must be dropped.
  app.loginManager.applyLoginSettings(app.loginManager.setTempSetting({ loginUrl }));
  await getTokens();
  startAgain();
  expect(app.config.siteUrl).toBe('https://crm.example');
  expect(app.api.getRefreshToken()).toBe(token);
});

// A full phone still has the data of the former user, and so has one that has closed the app too soon.
it.each([
  ['sally', 'refresh'],
  ['jdoe', null],
  [undefined, 'refresh'],
])('after a sign-in of sally, a restart with the data of %s has the token %s', async (stored, token) => {
  // Writes the user whose data the phone holds, or none for undefined. Tokens are only lost if
  // these data name somebody else: jdoe gives null, while a missing user keeps "refresh".
  const store = () => app.cache.set('user', stored && { id: `user-${stored}`, user_name: stored });
  signIn('sally');
  store();
  await getTokens();
  signIn('sally');
  startAgain({}, network);
  expect(app.api.getRefreshToken()).toBe(token);
  await getTokens();
  // The second round repeats the check after the app has learned and saved the user's id. `store`
  // then overwrites the saved user again, as on a phone that could not replace the old data.
  app.user.set({ id: 'user-sally' });
  saveUser();
  store();
  startAgain();
  expect(app.api.getRefreshToken()).toBe(token);
});

it.each([
  ['switches to it', 'https://crm.example', false, 'https://new.example', 'https://new.example'],
  [
    'keeps a signed-in user on the old one until the sign-out',
    'https://crm.example',
    true,
    'https://crm.example',
    'https://new.example',
  ],
  [
    'keeps a server that the user has entered',
    'https://old.example',
    false,
    'https://crm.example',
    'https://crm.example',
  ],
])('when the app comes with a new server, it %s', async (_what, former, isSignedIn, siteUrl, next) => {
  network = setUpLogin({ siteUrl: former });
  signIn('sally');
  app.loginManager.setSetting('fontSize', 'large');
  app.localSecurityManager.storeCredentials('sally', 'secret');
  if (isSignedIn) await getTokens();
  // The second start matters for the signed-in user. `renewDefault` keeps the former address in
  // the default configuration, because `#leaveFormerServer` compares it with the address that came
  // with the app. If the first round replaced it, both would be equal and the old server would
  // never be left.
  for (const _start of ['first', 'second']) {
    startAgain({ siteUrl: 'https://new.example' });
    app.loginManager.handleAppUpgrade();
  }
  expect(app.config.siteUrl).toBe(siteUrl);
  // In the first case the configuration of crm.example is deleted with its password and font size,
  // as this is the former built-in server. In the third, the user entered crm.example and the
  // built-in server was old.example, so everything stays.
  const isKept = siteUrl === 'https://crm.example';
  expect(secrets.has('password')).toBe(isKept);
  expect(app.loginManager.getSetting('fontSize')).toBe(isKept ? 'large' : undefined);
  // Signing out makes the signed-in user of the second case leave crm.example as well, so the next
  // sign-in is proposed for new.example. A server that the user entered is still proposed.
  app.loginManager.handleLogout();
  expect(app.loginManager.getTempSetting().siteUrl).toBe(next);
});

it.each([
  ['a new installation deletes old tokens from the keychain', undefined, undefined],
  ['an update of the app keeps the tokens', '735', 'refresh'],
])('%s', async (_what, build, token) => {
  await getTokens();
  // Empties the stored settings in both cases, so `read` finds no active configuration and sets up
  // the default one. What differs is the build number, whose absence marks a new installation.
  app.cache.store.cutAll();
  app.settingsStore = new SettingsStore();
  if (build) app.cache.set('app:build', build);
  startAgain();
  // A missing token is null, but the table says undefined, so the two are made equal here.
  expect(app.api.getRefreshToken() ?? undefined).toBe(token);
});

it.each([
  ['7.8', '10'],
  ['7.10', '11'],
  ['13.0.1', '11_20'],
  ['25.1', '11_21'],
])('with a server %s, uses REST version %s until the user signs out', async (version, restVersion) => {
  signIn('sally');
  // Versions have to be compared by their numbers: as text, "7.10" would come before "7.8" and get
  // version 10 in place of 11.
  app.metadata.getServerInfo = () => ({ version });
  app.loginManager.updateRestVersion();
  expect(app.api.serverUrl).toBe(`https://crm.example/rest/v${restVersion}`);
  app.loginManager.resetRestVersion();
  expect(app.api.serverUrl).toBe('https://crm.example/rest/v10');
});

it.each([
  [{ server_info: { version: '13.1.0' } }, 'https://crm.example/rest/v11_21'],
  [{}, undefined],
])('asks the server for its present address: %j', async (answer, address) => {
  signIn('sally');
  app.loginManager.setSetting('restVersion', '11_16');
  const found = app.api.findServerUrl();
  // The question goes to version 10 although 11_16 is stored, as the server may have been updated
  // since. An answer without server details gives no address.
  await network.answer('https://crm.example/rest/v10/metadata/public', answer);
  expect(await found).toBe(address);
});

describe('a link that sets up a server', () => {
  const evil = { serverUrl: 'https://evil.example', loginName: 'sally' };
  /** Another server whose configuration has the same id as the active one. */
  const twin = { serverUrl: 'https://s19aobzr.evil.example', loginName: 'sally' };
  const own = { serverUrl: 'crm.example', loginName: 'sally' };

  beforeEach(() => {
    // The tests start `reconfigure`, run the timers and await it afterwards, so that waiting times
    // inside it pass at once.
    vi.useFakeTimers();
    signIn('sally');
    app.localSecurityManager.storeCredentials('sally', 'secret');
  });

  afterEach(() => void vi.useRealTimers());

  // Queues one answer to the question for a signed-in user, so it has to be called before
  // `reconfigure`. Index 1 is "Later", and undefined means that the user cancelled.
  const choose = (index?: number) => vi.mocked(app.dialogs.showActionSheet).mockResolvedValueOnce(index);

  it.each([
    ['deletes the stored password for another server', evil, false],
    ['deletes the stored password for another server with the same id', twin, false],
    ['keeps the stored password for the same server', own, true],
  ])('%s', async (_what, link, isKept) => {
    const done = app.loginManager.reconfigure(link);
    await vi.runAllTimersAsync();
    await done;
    // `propose` keeps the password only if address and user name are both unchanged. The twin
    // shows that an equal id isn't enough.
    expect(secrets.has('password')).toBe(isKept);
    expect(app.router.login).toHaveBeenCalled();
  });

  it.each([
    ['another server', evil, undefined],
    ['the same server', own, false],
  ])(
    'only keeps the answer about an identity service for the same server: %s',
    async (_what, link, isIdm) => {
      const done = app.loginManager.reconfigure(link);
      await vi.runAllTimersAsync();
      await done;
      // Undefined means that the server has not been asked yet, while false is its answer.
      // `prepare` carries that answer over only if the address stays the same, so the link to
      // another server starts without one.
      expect(app.loginManager.getTempSetting().isIdm).toBe(isIdm);
    },
  );

  it('asks a signed-in user only once about several links, and applies the last one', async () => {
    vi.useRealTimers();
    await getTokens();
    choose(1);
    // Both links arrive before the question is answered. The first resolves to false because the
    // second replaces it, and the one answer then counts for the second, whose server is proposed
    // after the sign-out.
    const links = [evil, twin].map((link) => app.loginManager.reconfigure(link));
    expect(await Promise.all(links)).toEqual([false, true]);
    expect(app.dialogs.showActionSheet).toHaveBeenCalledOnce();
    app.loginManager.handleLogout();
    expect(app.loginManager.getTempSetting().siteUrl).toBe(twin.serverUrl);
  });

  it.each([
    ['a server that is not on the list', evil.serverUrl],
    ['a stranger behind "@"', 'https://crm.example@evil.example'],
    ['a plain connection to a server that is listed with HTTPS', 'no-ssl://crm.example'],
  ])('ignores %s', async (_what, serverUrl) => {
    app.config.deepLinking.configUrlWhiteList = ['^https://crm\\.example'];
    await app.loginManager.reconfigure({ ...evil, serverUrl });
    expect(app.loginManager.getTempSetting().siteUrl).toBe('https://crm.example');
    expect(secrets.has('password')).toBe(true);
  });

  it.each([
    ['^evil\\.example$', 'evil.example'],
    ['^https://evil\\.example/$', 'https://evil.example/'],
  ])(
    'applies a server that is listed as %s, like in the link, beside a faulty entry',
    async (entry, serverUrl) => {
      Object.assign(app, { logger: { error() {} } });
      app.config.deepLinking.configUrlWhiteList = ['*.crm.example', entry];
      const done = app.loginManager.reconfigure({ ...evil, serverUrl });
      await vi.runAllTimersAsync();
      await done;
      expect(app.loginManager.getTempSetting().siteUrl).toBe('https://evil.example');
    },
  );

  it.each([
    { opens: 'another server', link: evil, siteUrl: 'https://crm.example', isRefused: true },
    { opens: 'the same server', link: own, siteUrl: 'https://crm.example' },
    { opens: 'a server, as the first one', link: evil, siteUrl: 'https://evil.example', current: '' },
    {
      opens: 'a listed server',
      link: evil,
      siteUrl: 'https://evil.example',
      list: ['^https://evil\\.example$'],
    },
    { opens: 'it without https', link: { ...own, useHttps: '0' }, siteUrl: 'https://crm.example' },
    { opens: 'none', link: { serverUrl: '', useHttps: '0' }, siteUrl: 'https://crm.example' },
    {
      opens: 'it with the prefix for plain connections',
      link: { ...own, serverUrl: 'no-ssl://crm.example' },
      siteUrl: 'https://crm.example',
      isRefused: true,
    },
    {
      opens: 'it with a blank before that prefix',
      link: { ...own, serverUrl: ' no-ssl://crm.example' },
      siteUrl: 'https://crm.example',
      isRefused: true,
    },
    {
      opens: 'it in an app with plain connections as default',
      link: { serverUrl: 'crm.example' },
      siteUrl: 'https://crm.example',
      useHttps: false,
    },
    // Its users have signed in like this before.
    { opens: 'a plain server', link: own, siteUrl: 'http://crm.example', current: 'http://crm.example' },
  ])(
    'leaves users who may not change the server at $siteUrl when it opens $opens',
    async ({
      link,
      siteUrl,
      current = 'https://crm.example',
      list = [],
      useHttps = true,
      isRefused = false,
    }) => {
      const deepLinking = { configUrlWhiteList: list };
      // Replaces the app from `beforeEach` by one whose users can't edit the server. An empty
      // address means that no server is set yet, so the link may name the first one.
      setUpLogin({ siteUrl: current, loginSettings: { editable: false, useHttps }, deepLinking });
      const done = app.loginManager.reconfigure(link);
      await vi.runAllTimersAsync();
      await done;
      expect(app.loginManager.getTempSetting().siteUrl).toBe(siteUrl);
      const refusal = ['login_settings', expect.objectContaining({ messages: 'ERR_MOBILE_LINK_REFUSED' })];
      // Other alerts may appear, so only errors are compared. Comparing the whole list also proves
      // that a refusal is shown once, and that a link that merely asks for `useHttps: '0'` is
      // passed over without an error.
      expect(
        vi.mocked(app.alert.show).mock.calls.filter(([, options]) => options?.level === 'error'),
      ).toEqual(isRefused ? [refusal] : []);
    },
  );

  it('can turn https off for the first server, but not once somebody has signed in with it', async () => {
    setUpLogin({ siteUrl: '' });
    const open = async (serverUrl: string, useHttps?: string) => {
      const done = app.loginManager.reconfigure({ serverUrl, useHttps });
      await vi.runAllTimersAsync();
      await done;
      return app.loginManager.getTempSetting().siteUrl;
    };
    expect(await open('crm.example')).toBe('https://crm.example');
    expect(await open('crm.example', '0')).toBe('http://crm.example');
    expect(await open('no-ssl://crm.example')).toBe('http://crm.example');
    signIn('sally', 'https://crm.example');
    expect(await open('crm.example', '0')).toBe('https://crm.example');
    expect(await open('no-ssl://crm.example')).toBe('https://crm.example');
  });

  it.each([
    [[], 'https://crm.example'],
    [['^https://evil\\.example(/|$)'], 'https://evil.example'],
  ])('only applies listed servers in a browser: %j', async (configUrlWhiteList, next) => {
    // Has to be set before the link is opened, because `completeConfig` reads it. In a browser it
    // empties `loginUrl`, so `siteUrl` is the value to check.
    app.isNative = false;
    app.config.deepLinking.configUrlWhiteList = configUrlWhiteList;
    const done = app.loginManager.reconfigure(evil);
    await vi.runAllTimersAsync();
    await done;
    expect(app.loginManager.getTempSetting().siteUrl).toBe(next);
  });

  it.each([
    ['Later', 1, evil],
    ['Later', 1, twin],
    ['Cancel', undefined, { serverUrl: 'https://crm.example' }],
  ])(
    'keeps a user who answers "%s" (%s) on the current server until the sign-out',
    async (_choice, index, next) => {
      vi.useRealTimers();
      await getTokens();
      choose(index);
      // After "Cancel", the last column holds the server that stays and not the one in the link,
      // so the link has to be named here.
      await app.loginManager.reconfigure(index ? next : evil);
      const links = ['', 'CRM.example/', evil.serverUrl];
      // An empty link counts as one for the current server, and capitals and a final slash make no
      // difference.
      expect(links.map((link) => app.loginManager.isServerOfLink(link))).toEqual([true, true, false]);
      // None of the next steps may bring in the postponed server: a finished sync, an update, a
      // restart and another sign-in. It is applied only by the sign-out below.
      app.loginManager.handleSyncComplete();
      app.loginManager.handleAppUpgrade();
      startAgain({}, network);
      // After another sign-in on the server's page, only the user's name is set.
      app.loginManager.setTempSetting({ loginName: 'sally' });
      app.loginManager.handleLoginSuccess();
      expect(app.api.serverUrl).toBe('https://crm.example/rest/v10');
      expect(app.api.getRefreshToken()).toBe('refresh');

      const done = app.loginManager.logout();
      await network.answer('logout', {});
      await done;
      expect(app.loginManager.getTempSetting().siteUrl).toBe(next.serverUrl);
    },
  );
});

describe("a company's profile", () => {
  const profile = { serverUrl: 'https://head-office.example', loginName: 'sally' };

  beforeEach(() => {
    vi.useFakeTimers();
    signIn('sally');
    app.localSecurityManager.storeCredentials('sally', 'secret');
  });

  afterEach(() => void vi.useRealTimers());

  // Passes a profile to a new manager and runs the timers before awaiting the result, like the
  // tests of links.
  const apply = async (values: ManagedConfig) => {
    const done = new MdmManager().onManagedConfigChange(values);
    await vi.runAllTimersAsync();
    await done;
  };

  it('applies its server and deletes the password stored for another one', async () => {
    await apply(profile);
    expect(secrets.size).toBe(0);
    expect(app.loginManager.getTempSetting().siteUrl).toBe('https://head-office.example');
    expect(app.router.login).toHaveBeenCalled();
  });

  it('applies its server after the sign-out if the user chooses "Later"', async () => {
    // Makes the app look signed in without any tokens, so that the profile leads to the question
    // instead of being applied at once.
    vi.spyOn(app.api, 'isAuthenticated').mockReturnValue(true);
    vi.mocked(app.dialogs.showActionSheet).mockResolvedValueOnce(1);
    await apply(profile);
    app.loginManager.handleLoginSuccess();
    expect(app.api.serverUrl).toBe('https://crm.example/rest/v10');
    // The postponed sign-in has survived the successful sign-in above and is only now moved to the
    // login screens.
    app.loginManager.handleLogout();
    expect(app.loginManager.getTempSetting().siteUrl).toBe('https://head-office.example');
  });

  it('accepts numbers in place of texts', async () => {
    await apply({ ...profile, useHttps: 0, ssoOption: 1 });
    expect(app.loginManager.getTempSetting()).toMatchObject({ useHttps: false, isSSO: true });
  });

  it.each(['0', 0])(
    'keeps the sign-in when only the biometric setting changes (%j)',
    async (loginTouchId) => {
      // A profile without a server must not touch the sign-in or its password. Both the text "0"
      // and the number 0 switch the biometric sign-in off.
      await apply({ loginTouchId });
      expect(secrets.has('password')).toBe(true);
      expect(app.localSecurityManager.isTouchIdAuthenticationSupported()).toBe(false);
    },
  );
});

describe('the check of a server', () => {
  // A refusal is good news for the check: it shows that a suitable server responds. Only if single
  // sign-on is wanted must the answer also name a login page.
  const REFUSAL = { error: 'need_login' };
  const LOGIN_PAGE = { url: 'https://crm.example/saml', platform: 'mobile' };

  it.each([
    ['accepts a server that requires a sign-in', 401, REFUSAL, {}, []],
    ['accepts a server that responds without a sign-in', 200, '"pong"', {}, []],
    ['rejects an address without a server', 404, 'Not found', {}, ['OTHER_HTTP_ERROR']],
    ['accepts a server without HTTPS if the user wants that', 401, REFUSAL, { useHttps: false }, []],
    ['reports a server without single sign-on', 401, REFUSAL, { isSSO: true }, ['SSO_NOT_SUPPORTED']],
    ['accepts a server with single sign-on', 401, LOGIN_PAGE, { isSSO: true }, []],
  ])('%s (%i)', async (_what, status, answer, wanted, problems) => {
    app.loginManager.applyLoginSettings(
      app.loginManager.setTempSetting({ loginUrl: 'crm.example', ...wanted }),
    );
    const check = app.loginManager.verifyLoginSettings();
    await network.answer('metadata/public', {});
    // The ping follows the request for the metadata, so the test waits for it after answering the
    // first one.
    await (await network.next('ping')).answer(answer, status);
    expect((await check).problems).toEqual(problems);
  });

  it.each([
    [true, 'http://crm.example/rest/v10/ping', ['SSL_NOT_SUPPORTED']],
    [false, 'https://crm.example/rest/v10/ping', ['SSL_AVAILABLE']],
  ])(
    'warns about a wrong connection type (HTTPS wanted: %s) when the response comes from %s',
    async (useHttps, url, problems) => {
      app.loginManager.setTempSetting({ loginUrl: 'crm.example', useHttps });
      // Set by hand after the temporary configuration, so that the address in use contradicts the
      // wish of the user. HTTPS wanted but a plain response is reported as missing support, and
      // the reverse as HTTPS being available.
      app.api.serverUrl = url.replace('/ping', '');
      const check = app.loginManager.verifyLoginSettings();
      await network.answer('metadata/public', {});
      await (await network.next('ping')).answer(REFUSAL, 401);
      expect((await check).problems).toEqual(problems);
    },
  );
});

it.each([
  ['signs out', {}, 1],
  ['has to sign in again', { isForced: true }, 0],
])('callers, dashlets and documents of a user who %s are deleted', async (_how, options, times) => {
  signIn('sally');
  const [callerId, dashlets] = [{ reset: vi.fn() }, { cutAll: vi.fn() }];
  Object.assign(app, { callerId, tarvo: { ...app.tarvo, stores: { dashlets } } });
  // The phone may not answer.
  callerId.reset.mockRejectedValue(new Error('busy'));
  const done = app.loginManager.logout(options);
  await network.answer('logout', {});
  await done;
  const { clearViewerCache } = app.localFileStore;
  // `reset` fails, but `forgetCopies` catches the error of each deletion separately, so the others
  // still run and the sign-out finishes. A user who has to sign in again keeps the copies, hence 0
  // calls.
  for (const deletion of [callerId.reset, dashlets.cutAll, clearViewerCache]) {
    expect(deletion).toHaveBeenCalledTimes(times);
  }
  expect(app.router.login).toHaveBeenCalled();
});

it.each([
  ['agrees', 200],
  ['fails', 500],
])('signing out leaves only the login screen when the server %s', async (_how, status) => {
  signIn('sally');
  await getTokens();
  const done = app.loginManager.logout({ clear: '1' });
  const [ask, openLink] = [vi.fn(), vi.fn()];
  // Arrives while the sign-out is still running and must be discarded. The one admitted after the
  // sign-out belongs to the login screen and must run.
  app.interruptions.admit(ask);
  await network.answer('logout', {}, status);
  await done;
  app.interruptions.admit(openLink);
  // Waits for the later interruption first. Checking `ask` straight away could pass just because
  // nothing had run yet.
  await expect.poll(() => openLink).toHaveBeenCalled();
  expect(ask).not.toHaveBeenCalled();
  expect(app.api.isAuthenticated()).toBe(false);
  expect(app.controller.navigate).toHaveBeenCalledWith('#');
  expect(app.router.login).toHaveBeenCalled();
});
