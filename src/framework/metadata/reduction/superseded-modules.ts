import { versionCompare } from '../../utils';
import type { Metadata, ServerInfo } from '../metadata-types';
import { deleteMembers } from './reduction';

/** Modules that the app ships for older servers, with the server version that first provides them itself. */
const SUPERSEDED_MODULES = [{ since: '12.4', modules: ['DocuSignEnvelopes'] }];

/** Removes these modules from the stored metadata if the server is new enough to send them itself. */
export function dropSupersededModules(
  { modules = {}, modules_info = {} }: Metadata,
  { version }: ServerInfo,
): void {
  for (const { since, modules: superseded } of SUPERSEDED_MODULES) {
    if (!versionCompare(version, since, '>=')) continue;
    deleteMembers(modules, superseded);
    deleteMembers(modules_info, superseded);
  }
}
