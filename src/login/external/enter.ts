import { logError, logProd } from '../../app/logger';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Signs the user in with tokens from an external page. Returns false if there is no access token. */
export async function enterWith(tokens: unknown): Promise<boolean> {
  if (!app.api.takeTokens(tokens)) return false;
  await enter();
  return true;
}

/**
 * Continues as after any other sign-in. Compares the user's name with the previous one, because another user's settings
 * must be deleted. If the server doesn't return the name, treats the user as a new one.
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
    // Bypass the app's API client, which would use stored data of the previous user.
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
