import type { ModuleMetadata } from '../metadata-types';
import type { Reduction } from './reduction';

/** The app can't create activities while it converts a lead. */
const ACTIVITIES = ['Calls', 'Meetings'];

export function reduceLayouts(module: ModuleMetadata, name: string, reduction: Reduction): void {
  keepListedSubpanels(module, name, reduction);
  if (name === 'Leads' && reduction.features.leadConversion) reduceLeadConversion(module);
}

function keepListedSubpanels({ layouts }: ModuleMetadata, name: string, { labels }: Reduction): void {
  const subpanels = layouts?.subpanels?.meta?.components;
  if (Array.isArray(subpanels)) for (const { label } of subpanels) labels.markModuleLabel(name, label);
  else if (subpanels) delete layouts?.subpanels;
}

/**
 * Without this layout, the app doesn't offer the conversion. The user couldn't create the records that the server
 * requires.
 */
function reduceLeadConversion({ layouts }: ModuleMetadata): void {
  const meta = layouts?.['convert-main']?.meta;
  if (!Array.isArray(meta?.modules)) return;
  const isActivity = ({ module }: { module: string }) => ACTIVITIES.includes(module);
  const isRequired = meta.modules.some((entry) => isActivity(entry) && entry.required);
  const offered = meta.modules.filter((entry) => !isActivity(entry));
  if (isRequired || !offered.length) delete layouts?.['convert-main'];
  else meta.modules = offered;
}
