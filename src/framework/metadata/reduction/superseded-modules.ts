import { versionCompare } from '../../utils';
import type { Metadata, ServerInfo } from '../metadata-types';
import { deleteMembers } from './reduction';

/** Modules that the app ships for older servers, by the first server version that speaks for itself. */
const SUPERSEDED_MODULES = [{ since: '12.4', modules: ['DocuSignEnvelopes'] }];

/** Takes the modules that the server would have sent if it had them out of the stored metadata. */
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
