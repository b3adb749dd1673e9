import { app } from '../../app';
import type { ModuleMetadata } from '../metadata-types';
import { deleteMembers } from './reduction';

/**
 * Drops the scripts and templates that a server may send with its views and layouts. The app's components are
 * its own, and it runs no code that it wasn't installed with.
 */
export function dropServerCode(module: ModuleMetadata, name: string): void {
  for (const components of [module.views, module.layouts]) {
    for (const [component, entry] of Object.entries(components ?? {})) {
      if (!entry.controller && !entry.templates) continue;
      deleteMembers(entry, ['controller', 'templates']);
      app.logger.warn(`Ignored the server's code for ${name}.${component}`);
    }
  }
}
