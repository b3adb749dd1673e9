import { lookUp } from '../look-up';
import type { ModuleMetadata } from '../metadata-types';
import { deleteMembers, getNewModules, type Reduction } from './reduction';

/** Types of labels that are numerous on servers but rarely shown in the app. Other labels are always kept. */
const RARELY_SHOWN = /^(NTC|MSG|EXCEPTION|TPL|LBL_(SHORTCUT|SWEETSPOT|TOUR))_/;

/** Drops the labels and lists that neither the metadata nor the app's own screens use. */
export function dropUnusedLabels(reduction: Reduction): void {
  // Only a module from the server says which labels it uses, and its labels arrive with it.
  if (!reduction.config.stringCleanupEnabled || !getNewModules(reduction).length) return;
  cleanModuleLabels(reduction);
  const { metadata, labels, keptLabels } = reduction;
  const usedLabels = new Set([...labels.app, ...keptLabels.app_strings]);
  const usedLists = new Set([...labels.lists, ...keptLabels.app_list_strings]);
  keep(metadata.app_strings, (key) => !RARELY_SHOWN.test(key) || usedLabels.has(key));
  keep(metadata.app_list_strings, (name) => usedLists.has(name));
}

function cleanModuleLabels({ metadata, labels, config, keptLabels }: Reduction): void {
  const { modules = {}, mod_strings = {} } = metadata;
  const shownModules = [
    modules.Opportunities?.config?.opps_view_by,
    ...config.modules.requiredStringsModules,
  ];
  keep(mod_strings, (module) => Object.hasOwn(modules, module) || shownModules.includes(module));
  for (const [module, texts] of Object.entries(mod_strings)) {
    const filters = getFilterLabels(lookUp(modules, module));
    const used = new Set([...(labels.modules.get(module) ?? []), ...keptLabels.mod_strings, ...filters]);
    keep(texts, (key) => !RARELY_SHOWN.test(key) || used.has(key));
  }
  for (const [module, used] of labels.modules) {
    // If a module doesn't have the text, the app's text is shown.
    for (const key of used) if (!lookUp(lookUp(mod_strings, module), key)) labels.app.add(key);
  }
}

function keep(table: object = {}, isKept: (name: string) => boolean): void {
  const dropped = Object.keys(table).filter((name) => !isKept(name));
  deleteMembers(table, dropped);
}

function getFilterLabels(module?: ModuleMetadata): string[] {
  const filters = module?.filters?.basic?.meta?.filters;
  return Array.isArray(filters) ? filters.map(({ name }) => String(name)) : [];
}
