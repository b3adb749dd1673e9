import { cloneDeep } from 'lodash-es';
import { deleteMembers, getUnsupportedModules, type Reduction, type ReductionStep } from './reduction';

/** Steps for the data outside of the modules: currencies, module flags, labels and global views. */
export const SHARED_TABLE_STEPS: ReductionStep[] = [
  keepDashletViews,
  fillConversionRates,
  cleanModuleFlags,
  addBuiltInModuleLabels,
  shareLineItemLabels,
  dropUnsupportedModules,
];

/** The app only uses the dashlets of the global views, with its own scripts and templates. */
function keepDashletViews({ metadata, base, config }: Reduction): void {
  const { views } = metadata;
  if (!views) return;
  for (const [name, view] of Object.entries(views)) {
    const isDashlet = Object.hasOwn(config.dashboards.dashlets, name) || view.meta?.tabs;
    if (isDashlet) deleteMembers(view, ['controller', 'templates']);
    else deleteMembers(views, [name]);
  }
  metadata.views = { ...cloneDeep(base.views), ...views };
}

/** Some servers use another name for the rate. */
function fillConversionRates({ metadata }: Reduction): void {
  metadata.currencies ??= {};
  for (const currency of Object.values(metadata.currencies)) currency.conversion_rate ||= currency.rate;
}

function cleanModuleFlags(reduction: Reduction): void {
  const flags = reduction.metadata.modules_info ?? {};
  deleteMembers(flags, getUnsupportedModules(reduction));
  for (const name of reduction.config.modules.hiddenModules) if (flags[name]) flags[name].visible = false;
}

function addBuiltInModuleLabels({ metadata, base }: Reduction): void {
  const labels = { ...metadata.mod_strings };
  for (const [module, builtIn] of Object.entries(base.mod_strings ?? {})) {
    const texts = { ...labels[module] };
    for (const [key, text] of Object.entries(builtIn)) texts[key] ||= text;
    labels[module] = texts;
  }
  metadata.mod_strings = labels;
}

/** Products are shown as line items of a quote. */
function shareLineItemLabels({ metadata }: Reduction): void {
  const { Products: products, Quotes: quotes } = metadata.mod_strings ?? {};
  if (!products || !quotes) return;
  for (const key of ['LBL_ITEM_NAME', 'LBL_LINE_ITEM_TOTAL']) if (quotes[key]) products[key] ||= quotes[key];
}

/** Other modules may still show the labels of a removed module. */
function dropUnsupportedModules(reduction: Reduction): void {
  const { metadata, config } = reduction;
  const unsupported = getUnsupportedModules(reduction);
  const withoutLabels = unsupported.filter((name) => !config.modules.requiredStringsModules.includes(name));
  deleteMembers(metadata.modules ?? {}, unsupported);
  deleteMembers(metadata.mod_strings ?? {}, withoutLabels);
}
