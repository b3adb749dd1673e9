import { logProd } from '../app/logger';
import { app } from '../framework/app';
import type { LoginConfig } from './login-config';
import type { LoginConfigs } from './login-configs';
import { logout } from './logout';

/** What a link, or the company that manages the phone, says about signing in. */
export interface ReconfigureValues {
  serverUrl?: unknown;
  loginName?: unknown;
  /** "1" turns single sign-on on, "0" off. */
  ssoOption?: unknown;
  useHttps?: unknown;
}

/** Milliseconds that the login screen gets to itself before a link goes on to its own screen. */
const LOGIN_SCREEN_TIME = 1000;

/**
 * Takes over the server and user name that a link names. Whoever is signed in elsewhere decides whether to go
 * there now, with the next sign-in, or not at all.
 */
export async function reconfigure(values: ReconfigureValues, configs: LoginConfigs): Promise<void> {
  configs.resetTemp();
  const settings = readValues(values);
  if (!settings) return;
  const isSignedIn = app.api.isAuthenticated();
  const { id } = configs.setTemp({ ...settings, needsLogin: isSignedIn });
  const isChanged = id !== configs.current.id;
  const text = app.lang.get('LBL_RECONFIGURE_LOGIN_SETTINGS_CONFIRM');

  if (!isSignedIn) {
    // Before the login screen can offer the stored password to a server that the link has chosen.
    if (isChanged) app.localSecurityManager.resetCredentials();
    await runLogin();
    if (isChanged)
      app.alert.show('login_settings', { level: 'info', messages: text, autoClose: true, closeable: true });
    return;
  }
  if (!isChanged) return;
  const choice = await askWhen(text);
  if (choice === undefined) {
    configs.resetTemp();
    return;
  }
  app.localSecurityManager.resetCredentials();
  if (choice === 'now' && (await logout({ clear: true }))) await runLogin();
}

/**
 * Takes over the server and user name that the company has set for its phones. Whoever is signed in decides whether
 * to sign in there now or with the next sign-in.
 */
export async function followProfile(
  values: ReconfigureValues | undefined,
  configs: LoginConfigs,
): Promise<void> {
  const isSignedIn = app.api.isAuthenticated();
  if (values) {
    configs.resetTemp();
    const settings = readValues(values);
    const id = settings && configs.setTemp({ ...settings, needsLogin: isSignedIn }).id;
    // The stored password belongs to the server that it was entered for.
    if (id && id !== configs.current.id) app.localSecurityManager.resetCredentials();
  }
  if (isSignedIn) {
    if ((await askWhen(app.lang.get('LBL_MDM_CONFIRM_CHANGE'))) !== 'now') return;
    if (!(await logout({ clear: true }))) return;
  }
  await runLogin();
}

/** Turns the values into settings; nothing when the app may not be set up for that server. */
function readValues({
  serverUrl,
  loginName,
  ssoOption,
  useHttps,
}: ReconfigureValues): Partial<LoginConfig> | undefined {
  const { deepLinking, loginSettings } = app.config;
  const loginUrl = String(serverUrl ?? '');
  if (!isAllowed(loginUrl, deepLinking.configUrlWhiteList)) {
    logProd(`Configured server URL ${loginUrl} is not whitelisted.`);
    return undefined;
  }
  return {
    loginName: String(loginName ?? ''),
    loginUrl,
    isSSO: toFlag(ssoOption, loginSettings.externalLoginOnly),
    useHttps: toFlag(useHttps, loginSettings.useHttps),
  };
}

/** A web page has no form that leads back to its own server, so there a link needs the list's consent. */
function isAllowed(loginUrl: string, patterns: string[]): boolean {
  if (!patterns.length) return app.isNative || !loginUrl;
  return patterns.some((pattern) => new RegExp(pattern).test(loginUrl));
}

function toFlag(value: unknown, otherwise: boolean): boolean {
  if (value === '1') return true;
  return value === '0' ? false : otherwise;
}

async function askWhen(title: string): Promise<'now' | 'later' | undefined> {
  const labels = ['LBL_MOBILE_RELOGIN_BUTTON', 'LBL_LATER'].map((key) => app.lang.get(key));
  const index = await app.dialogs.showActionSheet(labels, { title });
  if (index === undefined) return undefined;
  return index === 0 ? 'now' : 'later';
}

/** Shows the login screen afresh. */
async function runLogin(): Promise<void> {
  const layout = app.controller.layoutManager.getRootLayout();
  const view = layout?._components.find(({ _stringType }) => _stringType === 'login');
  if (view) {
    view.render();
    return;
  }
  app.router.login();
  await new Promise((resolve) => setTimeout(resolve, LOGIN_SCREEN_TIME));
}
