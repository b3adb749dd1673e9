import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

const RECOGNISED = 1;
const ENROLLED = 3;

/** Keeps the password in the phone's keychain, and nowhere else. */
export function storeCredentials(userName: string, password: string): void {
  app.keychain?.setWithNoCache('username', userName);
  app.keychain?.setWithNoCache('password', password);
}

export function forgetCredentials(): void {
  app.keychain?.cut('username');
  app.keychain?.cut('password');
}

/** Gives the user's stored password once the phone has recognised the user's finger or face. */
export async function releasePassword(userName: string): Promise<string | undefined> {
  const { keychain } = app;
  if (!keychain || (await keychain.fetchWithNoCache('username')) !== userName) return undefined;
  const subtitle = app.lang.get('LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE');
  const answer = await callNative('LocalSecurityPlugin', 'authenticate', subtitle).catch(() => undefined);
  return answer === RECOGNISED ? keychain.fetchWithNoCache('password') : undefined;
}

/** Whether the phone knows a finger or a face. */
export async function isEnrolled(): Promise<boolean> {
  if (!app.isNative) return false;
  const answer = await callNative('LocalSecurityPlugin', 'isTouchIdEnrolled', {}).catch(() => undefined);
  return answer === ENROLLED;
}
