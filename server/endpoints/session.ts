import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { Call, OpenCall } from './call.ts';
import { describeSignOff } from './sign-on.ts';

/** Issues tokens for a password or for a refresh token. */
export function grantTokens({ crm, request }: OpenCall) {
  const { grant_type, username, password, refresh_token } = bodyMembers(request.body);
  if (grant_type === 'refresh_token') return crm.sessions.refresh(String(refresh_token));
  if (grant_type !== 'password') throw new ApiError('invalid_request', 'There is no such way to sign in');

  const user = crm.users.identify(username, password);
  // Clients have their own text for this, in the language of the login screen.
  if (!user) throw new ApiError('need_login', '');
  return crm.sessions.open(user.id);
}

/** Ends the sessions of all tokens that the client sends. Expired tokens are no error. */
export function signOut({ crm, request }: OpenCall) {
  const { token, refresh_token } = bodyMembers(request.body);
  for (const text of [request.headers['oauth-token'], token, refresh_token]) crm.sessions.close(String(text));
  return { success: true, ...describeSignOff(crm, request) };
}

export function ping() {
  return 'pong';
}

export function tellTime() {
  return new Date().toISOString();
}

export function verifyPassword({ crm, user, request }: Call) {
  return { valid: crm.users.hasPassword(user, bodyMembers(request.body).password_to_verify) };
}

export function changePassword({ crm, user, request }: Call) {
  const { old_password, new_password } = bodyMembers(request.body);
  if (!crm.users.hasPassword(user, old_password)) return { valid: false };
  if (typeof new_password !== 'string' || new_password === '') {
    throw new ApiError('missing_parameter', 'The new password is missing');
  }
  crm.users.setPassword(user, new_password);
  return { valid: true };
}
