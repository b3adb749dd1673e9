import { logProd } from '../app/logger';
import { app } from '../framework/app';
import { callSafely } from '../framework/call-safely';
import { isHttps, isSameUser, type SignIn } from './login-config';
import type { LoginConfigs } from './login-configs';
import { logout } from './logout';
import type { SwitchQuestion } from './switch-question';

/** Sign-in details from a link, or from the company that manages the phone. */
export interface ReconfigureValues {
  serverUrl?: unknown;
  loginName?: unknown;
  /** 1 turns single sign-on on, 0 turns it off. */
  ssoOption?: unknown;
  useHttps?: unknown;
}

/** How long the login screen stays before a link opens its own screen, in milliseconds. */
const LOGIN_SCREEN_TIME = 1000;

/**
 * Applies the server and user name of a link. If the user is signed in elsewhere, asks whether to switch now, after the
 * next sign-out, or not at all. Returns false if another link has replaced this one in the meantime.
 */
export async function reconfigure(
  values: ReconfigureValues,
  configs: LoginConfigs,
  question: SwitchQuestion,
): Promise<boolean> {
  const signIn = readLink(values, configs);
  if (!signIn) {
    const messages = app.lang.get('ERR_MOBILE_LINK_REFUSED');
    // A web page stays at its own server, which its links may name for users of the app.
    if (app.isNative) {
      app.alert.show('login_settings', { level: 'error', messages, autoClose: false, closeable: true });
    }
    return true;
  }
  const isChanged = !isSameUser(signIn, configs.current) || signIn.isSSO !== configs.current.isSSO;
  const text = app.lang.get('LBL_RECONFIGURE_LOGIN_SETTINGS_CONFIRM');

  if (app.api.isAuthenticated()) {
    const choice = isChanged && (await question.ask(text));
    if (choice === 'replaced') return false;
    if (!choice) return true;
    configs.keepForLater(signIn);
    app.localSecurityManager.resetCredentials();
    if (choice === 'now') await signInAgain();
    return true;
  }
  configs.propose(signIn);
  await runLogin();
  if (isChanged)
    app.alert.show('login_settings', { level: 'info', messages: text, autoClose: true, closeable: true });
  return true;
}

/**
 * Applies the server and user name that the company has set for its phones. Asks a signed-in user whether to switch now
 * or after the next sign-out.
 */
export async function followProfile(
  values: ReconfigureValues | undefined,
  configs: LoginConfigs,
  question: SwitchQuestion,
): Promise<void> {
  const signIn = values && readSignIn(values, configs);
  if (!app.api.isAuthenticated()) {
    if (signIn) configs.propose(signIn);
    await runLogin();
    return;
  }
  if (signIn) configs.keepForLater(signIn);
  if ((await question.ask(app.lang.get('LBL_MDM_CONFIRM_CHANGE'))) === 'now') await signInAgain();
}

async function signInAgain(): Promise<void> {
  if (await logout({ clear: true })) await runLogin();
}

/**
 * Anybody can write a link, and the next password goes to its server. So it can't lead an app away from HTTPS, nor from a
 * server that users may not change, unless the list allows that. The first server can be any.
 */
function readLink(values: ReconfigureValues, configs: LoginConfigs): SignIn | undefined {
  if (!configs.hasServer) return readSignIn(values, configs);
  const { siteUrl } = configs.getTemp();
  const loginUrl = String(values.serverUrl ?? '').trim();
  const isSameServer = isServerOf(loginUrl, siteUrl);
  const isSecure = isHttps(siteUrl);
  const { loginSettings, deepLinking } = app.config;
  const isLocked = !loginSettings.editable && !deepLinking.configUrlWhiteList.length;
  if ((isLocked && !isSameServer) || (isSecure && /^no-ssl:/i.test(loginUrl))) return undefined;
  // The same server stays as it is if the link doesn't say.
  const useHttps = isSecure ? 1 : values.useHttps || (isSameServer ? 0 : undefined);
  return readSignIn({ ...values, useHttps }, configs);
}

/** Whether a link means this server. It can name none. */
export function isServerOf(linkUrl: string, siteUrl = ''): boolean {
  return !linkUrl || simplify(linkUrl) === simplify(siteUrl);
}

/** The same server can be written in several ways. */
function simplify(address: string): string {
  return address
    .trim()
    .replace(/^(no-ssl|https?):\/\/|\/+$/gi, '')
    .toLowerCase();
}

/** Returns the sign-in that the values describe, or nothing if the app may not use its server. */
function readSignIn(
  { serverUrl, loginName, ssoOption, useHttps }: ReconfigureValues,
  configs: LoginConfigs,
): SignIn | undefined {
  const loginUrl = String(serverUrl ?? '');
  const signIn = configs.prepare({
    loginName: String(loginName ?? ''),
    loginUrl: loginUrl || undefined,
    isSSO: readFlag(ssoOption),
    useHttps: readFlag(useHttps),
  });
  // Without an address, the server stays the same.
  if (!loginUrl || isAllowed(signIn.siteUrl, loginUrl)) return signIn;
  logProd(`Configured server URL ${loginUrl} is not whitelisted.`);
  return undefined;
}

/**
 * A web page has no form to return to its own server. There, a link may only set servers from the list. The list can name
 * a server by its whole address, or as the link does.
 */
function isAllowed(siteUrl: string, loginUrl: string): boolean {
  const patterns = app.config.deepLinking.configUrlWhiteList;
  if (!siteUrl) return false;
  const isMatch = (pattern: string) =>
    [siteUrl, loginUrl].some((address) => new RegExp(pattern).test(address));
  return patterns.length
    ? patterns.some((pattern) => callSafely(`"${pattern}" in configUrlWhiteList`, () => isMatch(pattern)))
    : app.isNative;
}

/** Profiles contain numbers, links contain texts. */
function readFlag(value: unknown): boolean | undefined {
  return { 1: true, 0: false }[String(value)];
}

/** Shows the login screen, or renders it again if it is already open. */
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
