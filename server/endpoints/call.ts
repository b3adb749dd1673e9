import type { Crm } from '../crm/crm.ts';
import type { Scope } from '../crm/scope.ts';
import type { CrmUser } from '../crm/users.ts';
import type { ApiRequest } from '../http/api-request.ts';
import type { PathNames, Route } from '../http/router.ts';
import type { MetadataSource } from '../metadata/metadata-source.ts';

/** The parameters of an endpoint that anyone may call. */
export interface OpenCall {
  request: ApiRequest;
  names: PathNames;
  crm: Crm;
  metadata: MetadataSource;
}

/** An endpoint for signed-in users. It returns the answer, or throws an `ApiError`. */
export interface Call extends OpenCall {
  user: CrmUser;
  /** Answers another request from the same client. */
  dispatch(request: ApiRequest): unknown;
}

export type OpenRoute = Route<(call: OpenCall) => unknown>;
export type UserRoute = Route<(call: Call) => unknown>;

/** The records for a call: those of the module in its path, as its user may see them. */
export function scopeOf({ crm, user, names }: Call): Scope {
  crm.schema.module(names.module);
  return { crm, user, module: names.module };
}
