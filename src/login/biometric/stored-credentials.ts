import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

const RECOGNISED = 1;
const ENROLLED = 3;

/** Stores the password only in the phone's keychain, together with its server and user. */
export function storeCredentials(userName: string, password: string): void {
  app.keychain?.setWithNoCache('server', app.loginManager.getSetting('siteUrl') ?? '');
  app.keychain?.setWithNoCache('username', userName);
  app.keychain?.setWithNoCache('password', password);
}

export function forgetCredentials(): void {
  app.keychain?.cut('server');
  app.keychain?.cut('username');
  app.keychain?.cut('password');
}

export async function hasCredentials(): Promise<boolean> {
  return Boolean(await app.keychain?.fetchWithNoCache('username'));
}

/**
 * Returns the stored password after the phone has verified the user's fingerprint or face. Only returns it for the
 * server where it was entered.
 */
export async function releasePassword(userName: string): Promise<string | undefined> {
  const { keychain } = app;
  if (!keychain || (await keychain.fetchWithNoCache('username')) !== userName) return undefined;
  // Without a server, the password belongs to that of the last sign-in.
  const server = (await keychain.fetchWithNoCache('server')) ?? app.loginManager.getSetting('siteUrl');
  const isForThisServer = () => app.loginManager.getTempSetting().siteUrl === server;
  if (!isForThisServer()) return undefined;
  const subtitle = app.lang.get('LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE');
  const answer = await callNative('LocalSecurityPlugin', 'authenticate', subtitle).catch(() => undefined);
  const password = answer === RECOGNISED ? await keychain.fetchWithNoCache('password') : undefined;
  // A link may have changed the server in the meantime.
  return isForThisServer() ? password : undefined;
}

/** Returns whether a fingerprint or face is set up on the phone. */
export async function isEnrolled(): Promise<boolean> {
  if (!app.isNative) return false;
  const answer = await callNative('LocalSecurityPlugin', 'isTouchIdEnrolled', {}).catch(() => undefined);
  return answer === ENROLLED;
}
