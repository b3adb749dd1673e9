import { beforeEach, describe, expect, test, vi } from 'vitest';
import { standInPhone } from '../../../phone/stand-in-phone';
import { readSetting } from '../../app/stores/general-settings';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { PageOptions } from '../../plugins/platform-calls';
import { setUpLogin, signIn } from '../test-app';
import { signInAtIdentityService, signInOnPage, signOutOnPage } from '.';

const CONFIG = { stsUrl: 'https://id.example', tenant: 'vtq:cloud:iam:eu:1:tenant' };
const ENDPOINTS = {
  authorization_endpoint: 'https://id.example/auth',
  token_endpoint: 'https://id.example/token',
  code_challenge_methods_supported: ['S256'],
};
const REDIRECT = 'http://localhost:8000/consumer';
const SALLY = { current_user: { user_name: 'sally' } };

/** Simulates the user in the in-app browser. Returns the address that the page has led to. */
const browse = vi.fn<(url: string, options: PageOptions) => Promise<string | undefined>>();
const clearStorage = vi.fn();
const onEntered = vi.fn();

let network: FakeNetwork;

beforeEach(() => {
  for (const mock of [browse, clearStorage, onEntered]) mock.mockReset();
  window.nativeBridge = standInPhone({ InAppBrowser: { showWebPage: browse, clearStorage } });
  network = setUpLogin();
  signIn('sally');
  app.off('app:login:success');
  app.events.register('app:login:success', app);
  app.events.on('app:login:success', onEntered);
});

const getTokens = () => [app.api.getOAuthToken(), app.api.getRefreshToken(), app.api.getDownloadToken()];

describe('an identity service', () => {
  const start = async () => {
    const check = signInAtIdentityService();
    await network.answer('metadata/public', { config: CONFIG });
    await network.answer('openid-configuration', ENDPOINTS);
    return check;
  };

  test('signs in the user who started the sign-in', async () => {
    browse.mockImplementation(async (_url, { state }) => `${REDIRECT}?code=c1&state=${state}`);
    expect(await start()).toEqual({ problems: [] });
    const [url = '', options] = browse.mock.lastCall ?? [];
    expect(options).toMatchObject({ idmLogin: true, idmAuthRedirectUri: REDIRECT });
    const { state, code_challenge, ...asked } = Object.fromEntries(new URL(url).searchParams);
    expect(asked).toEqual({
      tenant_id: CONFIG.tenant,
      tenant_hint: CONFIG.tenant,
      client_type: 'public',
      client_id: app.config.loginSettings.idm.clientId.replace('{tenantVtq}', 'cloud'),
      client_secret: '',
      response_type: 'code',
      approval_prompt: 'auto',
      redirect_uri: REDIRECT,
      scope: app.config.loginSettings.idm.scope.join(' '),
      code_challenge_method: 'S256',
    });

    const exchange = await network.next('https://id.example/token');
    const { code_verifier = '', ...form } = Object.fromEntries(new URLSearchParams(String(exchange.body)));
    expect(form).toMatchObject({ grant_type: 'authorization_code', code: 'c1', redirect_uri: REDIRECT });
    const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(code_verifier));
    const bytes = Uint8Array.from(
      atob(code_challenge?.replace(/-/g, '+').replace(/_/g, '/') ?? ''),
      (letter) => letter.charCodeAt(0),
    );
    expect(bytes).toEqual(new Uint8Array(hash));

    await exchange.answer({ access_token: 'a1', refresh_token: 'r1' });
    await network.answer('/me', SALLY);
    expect(getTokens()).toEqual(['a1', 'r1', 'a1']);
    expect(onEntered).toHaveBeenCalledOnce();
    expect(readSetting('loginManager:idmConfig')).toMatchObject({ token_endpoint: ENDPOINTS.token_endpoint });
    expect(app.loginManager.getTempSetting()).toMatchObject({ isIdm: true, loginName: 'sally' });
  });

  test.each(['http', 'https'])('keeps using a server that answers over %s', async (scheme) => {
    browse.mockImplementation(async (_url, { state }) => `${REDIRECT}?code=c1&state=${state}`);
    const useHttps = scheme === 'https';
    const settings = app.loginManager.setTempSetting({ loginUrl: 'crm.example', useHttps });
    app.loginManager.applyLoginSettings(settings);
    await start();
    expect(app.config.siteUrl).toBe(`${scheme}://crm.example`);
  });

  test.each<[what: string, answer: (state?: string) => string | undefined, alert: string]>([
    ['to another sign-in', () => `${REDIRECT}?code=c1&state=other`, 'idm_get_token_error'],
    [
      'from another address',
      (state) => `${REDIRECT}.evil.example?code=c1&state=${state}`,
      'idm_get_token_error',
    ],
    ['without a code', (state) => `${REDIRECT}?error=server_error&state=${state}`, 'idm_get_token_error'],
    ['that denies access', (state) => `${REDIRECT}?error=access_denied&state=${state}`, 'idm_aborted'],
    ['that is missing because the user closed the page', () => undefined, 'idm_aborted'],
  ])('signs nobody in after a response %s', async (_what, answer, alert) => {
    browse.mockImplementation(async (_url, { state }) => answer(state));
    expect(await start()).toEqual({ problems: ['NOT_SIGNED_IN'] });
    expect(app.alert.show).toHaveBeenCalledWith(alert, expect.anything());
    expect(clearStorage).toHaveBeenCalledTimes(alert === 'idm_aborted' ? 1 : 0);
    expect(network.log.join()).not.toContain('/token');
  });

  test('signs nobody in without tokens, or if the server was changed in the meantime', async () => {
    browse.mockImplementation(async (_url, { state }) => `${REDIRECT}?code=c1&state=${state}`);
    await start();
    await network.answer('https://id.example/token', { error: 'invalid_grant' }, 400);
    expect(app.alert.show).toHaveBeenCalledWith('idm_get_token_error', expect.anything());
    await start();
    app.loginManager.applyLoginSettings({ siteUrl: 'https://other.example' });
    await network.answer('https://id.example/token', { access_token: 'a1' });
    expect(getTokens()).toEqual([null, null, null]);
    expect(onEntered).not.toHaveBeenCalled();
  });

  test('sends no tokens to a server that a link sets while the page is open', async () => {
    browse.mockImplementation(async (_url, { state }) => {
      app.loginManager.setTempSetting({ loginUrl: 'evil.example' });
      return `${REDIRECT}?code=c1&state=${state}`;
    });
    expect(await start()).toEqual({ problems: ['NOT_SIGNED_IN'] });
    expect(network.log.join()).not.toMatch(/token|evil/);
  });

  test.each([
    ['the server has none', { ...CONFIG, stsUrl: undefined }],
    ['the server names no customer', { ...CONFIG, tenant: undefined }],
    ['the name of the customer is invalid', { ...CONFIG, tenant: 'cloud' }],
  ])('is skipped when %s', async (_what, config) => {
    const check = signInAtIdentityService();
    await network.answer('metadata/public', { config });
    expect(await check).toBeUndefined();
    expect(browse).not.toHaveBeenCalled();
  });
});

describe("the server's own page", () => {
  const PAGE = 'https://crm.example/saml';
  const TOKENS = { access_token: 'a1', refresh_token: 'r1', download_token: 'd1' };

  test('signs the user in once, and only while the page is open', async () => {
    browse.mockImplementation(async () => {
      window.externalLoginComplete?.(TOKENS);
      window.externalLoginComplete?.({ access_token: 'a second one' });
      return undefined;
    });
    const done = signInOnPage(PAGE);
    await network.answer('/me', SALLY);
    await done;
    window.externalLoginComplete?.({ access_token: 'late' });
    expect(getTokens()).toEqual(['a1', 'r1', 'd1']);
    expect(onEntered).toHaveBeenCalledOnce();
  });

  test.each<[what: string, answer: () => void, alerts: number]>([
    ['that the user closes', () => {}, 0],
    ['without tokens', () => window.externalLoginComplete?.({}), 1],
    ['that the phone can not show', () => void app.events.trigger('childbrowser:error', 'No such page'), 1],
  ])('%s signs nobody in', async (_what, answer, alerts) => {
    browse.mockImplementation(async () => void answer());
    await signInOnPage(PAGE);
    expect(app.alert.show).toHaveBeenCalledTimes(alerts);
    expect(onEntered).not.toHaveBeenCalled();
  });

  test('opens when the user wants to sign in, not for late responses after a sign-out or from another server', async () => {
    const refusal = { url: PAGE, platform: 'mobile' };
    app.api.setExternalLogin(true);
    const onRefused = vi.fn();
    app.api.call('read', '/Accounts', null, { error: onRefused });
    await network.answer('/Accounts', refusal, 401);
    expect(onRefused).toHaveBeenCalledOnce();
    app.loginManager.verifyExternalLogin();
    const { siteUrl } = app.config;
    app.loginManager.applyLoginSettings({ siteUrl: 'https://other.example' });
    await network.answer('/ping', refusal, 401);
    expect(browse).not.toHaveBeenCalled();
    app.loginManager.applyLoginSettings({ siteUrl, isSSO: true });
    app.loginManager.verifyExternalLogin();
    await network.answer('/ping', refusal, 401);
    await expect.poll(() => browse).toHaveBeenCalledOnce();
  });

  test('opens over the login screen when the session ends, so that nobody else finds an open form', async () => {
    const screens: string[] = [];
    const handleInvalidGrantError = () => {
      screens.push('login');
      app.api.pauseSession();
    };
    Object.assign(app, { error: { handleInvalidGrantError } });
    browse.mockImplementation(async () => void screens.push('page'));
    app.api.setExternalLogin(true);
    for (const token of ['a1', 'a2']) {
      screens.length = 0;
      app.api.takeTokens({ access_token: token });
      const onRefused = vi.fn();
      app.api.call('create', app.api.buildURL('Notes'), {}, { error: onRefused });
      await network.answer('/Notes', { error: 'need_login', url: PAGE, platform: 'mobile' }, 401);
      expect(onRefused).toHaveBeenCalledOnce();
      await expect.poll(() => screens).toEqual(['login', 'page']);
    }
  });

  test('never opens an address that runs a script', async () => {
    await signInOnPage('javascript:alert(1)');
    expect(browse).not.toHaveBeenCalled();
  });

  test.each([
    ['wifi', PAGE, [1, 0]],
    ['none', PAGE, [0, 1]],
    ['wifi', undefined, [0, 1]],
  ] as const)('signs out there, or in the browser alone (%s, %s)', async (type, url, calls) => {
    Object.assign(app, { network: { type } });
    await signOutOnPage(app.config.siteUrl, url);
    await expect.poll(() => [browse, clearStorage].map(({ mock }) => mock.calls.length)).toEqual(calls);
  });
});

test.each([
  ['sally', 'Modules:Accounts'],
  ['jdoe', undefined],
])('after an external sign-in as %s, the start screen is %s', async (user_name, screen) => {
  app.loginManager.setSetting('default_view', 'Modules:Accounts');
  app.events.on('app:login:success', () => app.loginManager.handleLoginSuccess());
  browse.mockImplementation(async () => void window.externalLoginComplete?.({ access_token: 'a1' }));
  const done = signInOnPage('https://crm.example/saml');
  await network.answer('/me', { current_user: { user_name } });
  await done;
  expect(app.loginManager.getSetting('default_view')).toBe(screen);
});
