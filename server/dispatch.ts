import { demandFreshClient, findUser } from './authorize.ts';
import type { Crm } from './crm/crm.ts';
import { ApiError } from './http/api-error.ts';
import type { ApiRequest } from './http/api-request.ts';
import { findRoute } from './http/router.ts';
import type { MetadataSource } from './metadata/metadata-source.ts';
import { openRoutes, recordRoutes, userRoutes } from './routes.ts';

/**
 * Finds the endpoint for a request, checks whether the client may call it, and returns its answer. `beforePart` runs
 * before each part of a bulk request.
 */
export function dispatch(
  crm: Crm,
  metadata: MetadataSource,
  request: ApiRequest,
  beforePart: (part: ApiRequest) => Promise<void> = async () => {},
): unknown {
  const path = pathInApi(request.path);
  const open = findRoute(openRoutes, request.method, path);
  if (open) return open.handler({ request, names: open.names, crm, metadata });

  const user = findUser(crm, request);
  const ofUser = findRoute(userRoutes, request.method, path);
  const route = ofUser ?? findRoute(recordRoutes, request.method, path);
  if (!route) throw new ApiError('not_found', `There is nothing to ${request.method} at ${path}`);
  if (!ofUser) demandFreshClient(request, metadata.hash, user);
  return route.handler({
    request,
    names: route.names,
    crm,
    metadata,
    user,
    dispatch: async (part) => {
      await beforePart(part);
      return dispatch(crm, metadata, part);
    },
  });
}

/** The path behind the version: `/rest/v11_20/Accounts/1` is `Accounts/1`. All versions get the same answers. */
export function pathInApi(path: string): string {
  const [, rest] = /^\/rest\/v\d+(?:_\d+)?\/(.+?)\/?$/.exec(path) ?? [];
  if (rest === undefined) throw new ApiError('not_found', 'There is no such address');
  return rest;
}
