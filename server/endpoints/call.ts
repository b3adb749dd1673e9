import type { Crm } from '../crm/crm.ts';
import type { Scope } from '../crm/scope.ts';
import type { CrmUser } from '../crm/users.ts';
import type { ApiRequest } from '../http/api-request.ts';
import type { PathNames, Route } from '../http/router.ts';
import type { MetadataSource } from '../metadata/metadata-source.ts';

/** What an endpoint that anyone may call is given. */
export interface OpenCall {
  request: ApiRequest;
  names: PathNames;
  crm: Crm;
  metadata: MetadataSource;
}

/** What an endpoint for signed-in users is given. It returns the answer, or throws an `ApiError`. */
export interface Call extends OpenCall {
  user: CrmUser;
  /** Answers another request of the same client. */
  dispatch(request: ApiRequest): unknown;
}

export type OpenRoute = Route<(call: OpenCall) => unknown>;
export type UserRoute = Route<(call: Call) => unknown>;

/** The records that a call is about: those of the module in its path, as its user sees them. */
export function scopeOf({ crm, user, names }: Call): Scope {
  crm.schema.module(names.module);
  return { crm, user, module: names.module };
}
