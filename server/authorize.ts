import type { Crm } from './crm/crm.ts';
import { type CrmUser, hashOfUser } from './crm/users.ts';
import { describeSignOn } from './endpoints/sign-on.ts';
import { ApiError } from './http/api-error.ts';
import type { ApiRequest } from './http/api-request.ts';

/** The user whose token the request carries: in its header, or in the query for addresses of files. */
export function findUser(crm: Crm, request: ApiRequest): CrmUser {
  const { method, headers, query } = request;
  const downloadToken = method === 'GET' ? query.download_token : undefined;
  const token = headers['oauth-token'] ?? query.oauth_token ?? query['OAuth-Token'] ?? downloadToken;
  if (typeof token !== 'string' || token === '')
    throw new ApiError('need_login', 'You need to sign in first', describeSignOn(crm, request));
  const user = crm.users.find(crm.sessions.userOf(token, method === 'GET'));
  if (!user) throw new ApiError('need_login', 'The user is no longer known');
  return user;
}

/** Refuses clients with outdated metadata, preferences or rights, so that they fetch them again. */
export function demandFreshClient({ headers }: ApiRequest, metadataHash: string, user: CrmUser): void {
  const present = { 'x-metadata-hash': metadataHash, 'x-userpref-hash': hashOfUser(user) };
  for (const [name, hash] of Object.entries(present)) {
    if (headers[name] && headers[name] !== hash) {
      throw new ApiError('metadata_out_of_date', 'The metadata or the preferences have changed');
    }
  }
}
