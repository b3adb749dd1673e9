/*
 * Runs a fixed list of steps over each module that isn't marked `_patched` yet, and changes the
 * module in place. One module passes through all steps before the next one starts. On the way,
 * labels and lists in use are noted in the shared `labels`, from which `dropUnusedLabels` later
 * decides what to keep.
 */
import type { ModuleMetadata } from '../metadata-types';
import { convertLegacySubpanels } from './legacy-subpanels';
import { reduceFields } from './module-fields';
import { reduceFilters } from './module-filters';
import { reduceLayouts } from './module-layouts';
import { reduceViews } from './module-views';
import { deleteMembers, getNewModules, type ModuleStep, type Reduction } from './reduction';
import { dropServerCode } from './server-code';

const SERVER_MEMBERS = ['fieldTemplates', 'datas', 'menu'];

/** Modules whose settings the app uses. */
const MODULES_WITH_CONFIG = ['Forecasts', 'Quotes', 'Opportunities'];

const STEPS: ModuleStep[] = [
  reduceSettings,
  reduceFilters,
  reduceLayouts,
  reduceFields,
  reduceViews,
  markRules,
  convertLegacySubpanels,
  dropServerCode,
];

/** Reduces each new module to what the app can show and edit. */
export function reduceModules(reduction: Reduction): void {
  // `markModules` sets the mark as the last completion step, so these modules still count as new
  // for the steps in between.
  for (const [name, module] of getNewModules(reduction)) {
    for (const step of STEPS) step(module, name, reduction);
  }
}

/** Marks the lists and labels that the field rules use. */
function markRules({ dependencies, views = {} }: ModuleMetadata, _name: string, { labels }: Reduction): void {
  labels.markRule(dependencies);
  for (const { meta } of Object.values(views)) labels.markRule(meta?.dependencies);
}

function reduceSettings(module: ModuleMetadata, name: string, { config, labels }: Reduction): void {
  deleteMembers(module, SERVER_MEMBERS);
  if (!MODULES_WITH_CONFIG.includes(name)) delete module.config;
  if (config.modules.nonSearchableModules.includes(name)) module.globalSearchEnabled = false;
  // Relies on `Quotes` being in `MODULES_WITH_CONFIG`: otherwise its columns would already be gone
  // here.
  if (name === 'Quotes') fixWorksheetColumns(module);
  // The categories of deals in forecasts.
  if (name === 'Forecasts') labels.markList(module.config?.buckets_dom);
}

function fixWorksheetColumns({ config }: ModuleMetadata): void {
  const columns = config?.worksheet_columns;
  // Without settings, or with columns that aren't a list, the module stays as it is.
  if (!Array.isArray(columns)) return;
  for (const column of columns) if (column.type === 'quote-data-relate') column.type = 'relate';
}
