import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

const RECOGNISED = 1;
const ENROLLED = 3;

/** Keeps the password in the phone's keychain, and nowhere else, with the server and the user that it is for. */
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

/**
 * Gives the user's stored password once the phone has recognised the user's finger or face, and only for the server that
 * it was entered for.
 */
export async function releasePassword(userName: string): Promise<string | undefined> {
  const { keychain } = app;
  if (!keychain || (await keychain.fetchWithNoCache('username')) !== userName) return undefined;
  // Older versions stored none: the password was for the server of the last sign-in.
  const server = (await keychain.fetchWithNoCache('server')) ?? app.loginManager.getSetting('siteUrl');
  const isForThisServer = () => app.loginManager.getTempSetting().siteUrl === server;
  if (!isForThisServer()) return undefined;
  const subtitle = app.lang.get('LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE');
  const answer = await callNative('LocalSecurityPlugin', 'authenticate', subtitle).catch(() => undefined);
  const password = answer === RECOGNISED ? await keychain.fetchWithNoCache('password') : undefined;
  // A link may have named another server meanwhile.
  return isForThisServer() ? password : undefined;
}

/** Whether the phone knows a finger or a face. */
export async function isEnrolled(): Promise<boolean> {
  if (!app.isNative) return false;
  const answer = await callNative('LocalSecurityPlugin', 'isTouchIdEnrolled', {}).catch(() => undefined);
  return answer === ENROLLED;
}
