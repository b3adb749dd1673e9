import { isMatch, isUndefined, union } from 'lodash-es';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ScreenLayout } from './screen-layout';

/** How a cached layout reloads. */
export interface ReloadOptions extends LoadOptions {
  /** The views decide what to load. */
  partialLoad?: boolean;
  /** Modules whose records have changed. */
  modules?: string[];
}

/** Reload options, or true to reload everything. */
export type ReloadParams = ReloadOptions | true;

/** One record, or all records of a module. */
export interface ChangedItem {
  module?: string;
  modelId?: string;
}

/** Selects the layouts of one kind that a change affects. Without any criteria it selects all. */
export interface InvalidationRule {
  modules?: string[];
  /** May include values that aren't ids. */
  modelIds?: unknown[];
  items?: ChangedItem[];
  /** Selects the list behind this link of a record. */
  behindLink?: { parentModelId?: string; link: string };
  /** Layouts are rebuilt instead of reloading their data. */
  isObsolete?: boolean;
  loadParams?: ReloadOptions;
}

/** The affected layouts by kind of screen. */
export interface Invalidation {
  list?: InvalidationRule | ChangedItem[];
  detail?: InvalidationRule | ChangedItem[];
  dashboard?: InvalidationRule | ChangedItem[];
  /** Default for rules without `loadParams`. */
  loadParams?: ReloadOptions;
}

type JudgedLayout = Pick<ScreenLayout, 'options' | 'model' | 'module'>;

/** What a change means for a layout: nothing, a rebuild, or a reload with these options. */
export type Verdict = undefined | 'obsolete' | ReloadParams;

export function judgeLayout(layout: JudgedLayout, { loadParams, ...rules }: Invalidation): Verdict {
  const rule = toRule(new Map(Object.entries(rules)).get(layout.options.baseType ?? ''));
  if (!rule || !matches(rule, layout)) return undefined;
  return rule.isObsolete ? 'obsolete' : (rule.loadParams ?? loadParams ?? true);
}

function toRule(rule?: InvalidationRule | ChangedItem[]): InvalidationRule | undefined {
  return Array.isArray(rule) ? { items: rule } : rule;
}

function matches(
  { isObsolete, loadParams, ...criteria }: InvalidationRule,
  { options, module, model }: JudgedLayout,
): boolean {
  if (Object.values(criteria).every(isUndefined)) return true;
  const { modules, modelIds, items, behindLink } = criteria;
  const id = model?.id;
  const isInItem = (item: ChangedItem) => item.module === module && (!item.modelId || item.modelId === id);
  return Boolean(
    (module && modules?.includes(module)) ||
      (id && modelIds?.includes(id)) ||
      items?.some(isInItem) ||
      (behindLink && isMatch(options, behindLink)),
  );
}

/** Merges two pending reloads of a layout that wasn't shown in between. */
export function joinReloads(first: ReloadParams | undefined, second: ReloadParams): ReloadParams {
  if (!first || !isPartial(second)) return second;
  if (!isPartial(first)) return first;
  return { ...first, ...second, modules: union(first.modules, second.modules) };
}

function isPartial(reload: ReloadParams): reload is ReloadOptions {
  return reload !== true && Boolean(reload.partialLoad);
}
