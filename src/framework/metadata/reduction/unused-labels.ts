import { lookUp } from '../look-up';
import type { ModuleMetadata } from '../metadata-types';
import { deleteMembers, getNewModules, type Reduction } from './reduction';

/** Kinds of labels that servers have in great numbers and the app hardly shows. Others always stay. */
const RARELY_SHOWN = /^(NTC|MSG|EXCEPTION|TPL|LBL_(SHORTCUT|SWEETSPOT|TOUR))_/;

/** Drops the labels and lists that neither the metadata nor the app's own screens show. */
export function dropUnusedLabels(reduction: Reduction): void {
  // Only a module that comes from the server says what it shows; its labels come with it.
  if (!reduction.config.stringCleanupEnabled || !getNewModules(reduction).length) return;
  cleanModuleLabels(reduction);
  const { metadata, labels, keptLabels } = reduction;
  dropUnused(metadata.app_strings, new Set([...labels.app, ...keptLabels.app_strings]));
  const lists = metadata.app_list_strings ?? {};
  const usedLists = new Set([...labels.lists, ...keptLabels.app_list_strings]);
  deleteMembers(
    lists,
    Object.keys(lists).filter((name) => !usedLists.has(name)),
  );
}

function cleanModuleLabels({ metadata, labels, config, keptLabels }: Reduction): void {
  const { modules = {}, mod_strings = {} } = metadata;
  const amountModule = String(modules.Opportunities?.config?.opps_view_by);
  const modulesWithLabels = new Set([
    ...Object.keys(modules),
    amountModule,
    ...config.modules.requiredStringsModules,
  ]);
  for (const [module, texts] of Object.entries(mod_strings)) {
    const used = labels.modules.get(module) ?? [];
    if (!modulesWithLabels.has(module)) deleteMembers(mod_strings, [module]);
    else
      dropUnused(texts, new Set([...used, ...keptLabels.mod_strings, ...getFilterLabels(modules[module])]));
  }
  for (const [module, used] of labels.modules) {
    // A module without a text of its own shows the app's.
    for (const key of used) if (!lookUp(lookUp(mod_strings, module), key)) labels.app.add(key);
  }
}

function dropUnused(texts: Record<string, string> = {}, used: Set<string>): void {
  deleteMembers(
    texts,
    Object.keys(texts).filter((key) => RARELY_SHOWN.test(key) && !used.has(key)),
  );
}

function getFilterLabels(module?: ModuleMetadata): string[] {
  const filters = module?.filters?.basic?.meta?.filters;
  return Array.isArray(filters) ? filters.map(({ name }) => String(name)) : [];
}
