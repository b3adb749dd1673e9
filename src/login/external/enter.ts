import { logError, logProd } from '../../app/logger';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Signs the user in whose tokens the app has got from outside; false when there is none for access. */
export async function enterWith(tokens: unknown): Promise<boolean> {
  if (!app.api.takeTokens(tokens)) return false;
  await enter();
  return true;
}

/**
 * Goes on as after every sign-in. The user's name tells whether somebody else was here before, whose settings have to
 * go: when the server doesn't say it, that counts as somebody else.
 */
export async function enter(): Promise<void> {
  const loginName = await readUserName();
  app.loginManager.setTempSetting({ loginName });
  app.trigger('app:login:success', undefined, loginName);
}

async function readUserName(): Promise<string> {
  logProd('Checking if current user has changed. Fetching user data.');
  const { api } = app;
  try {
    // Not as a request of the app: nothing that it has stored of the user before counts here.
    const answer = await api.http.request({
      url: api.buildURL('me'),
      headers: { 'OAuth-Token': api.getOAuthToken() ?? '' },
      dataType: 'json',
      timeout: api.timeout,
    });
    return String(membersOf(membersOf(answer).current_user).user_name ?? '');
  } catch (error) {
    logError(`Failed to load user data, skipping. Error: ${error}`);
    return '';
  }
}
