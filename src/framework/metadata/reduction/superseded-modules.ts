import { versionCompare } from '../../utils';
import type { Metadata, ServerInfo } from '../metadata-types';
import { deleteMembers } from './reduction';

/** Modules that the app ships for older servers, with the server version that first provides them itself. */
const SUPERSEDED_MODULES = [{ since: '12.4', modules: ['DocuSignEnvelopes'] }];

/**
 * Removes the app's own version of these modules from the stored metadata if the server is new enough to send them
 * itself. The server's version stays.
 */
export function dropSupersededModules(
  { modules = {}, modules_info = {} }: Metadata,
  { version }: ServerInfo,
  base: Metadata,
): void {
  for (const { since, modules: superseded } of SUPERSEDED_MODULES) {
    if (!versionCompare(version, since, '>=')) continue;
    const own = superseded.filter((name) => modules[name]?._hash === base.modules?.[name]?._hash);
    deleteMembers(modules, own);
    deleteMembers(modules_info, own);
  }
}
