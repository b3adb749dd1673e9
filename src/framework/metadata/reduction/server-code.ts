import { app } from '../../app';
import type { ModuleMetadata } from '../metadata-types';
import { deleteMembers } from './reduction';

/**
 * Removes scripts and templates from the server's views and layouts. The app has its own components, and only runs
 * installed code.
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
