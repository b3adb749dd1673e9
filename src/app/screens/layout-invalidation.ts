import { union } from 'lodash-es';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ScreenLayout } from './screen-layout';

/** How a kept layout loads again. */
export interface ReloadOptions extends LoadOptions {
  /** The views themselves choose what to load. */
  partialLoad?: boolean;
  /** Modules whose records have changed. */
  modules?: string[];
}

/** The same; true stands for a load of everything. */
export type ReloadParams = ReloadOptions | true;

/** One record, or all records of a module. */
export interface ChangedItem {
  module?: string;
  modelId?: string;
}

/** Which layouts of one kind show what has changed: all of them unless it says more. */
export interface InvalidationRule {
  modules?: string[];
  modelIds?: string[];
  items?: ChangedItem[];
  /** The layouts are built anew. Others load their data again. */
  isObsolete?: boolean;
  loadParams?: ReloadOptions;
}

/** Kinds of screen, with what has changed in them. */
export interface Invalidation {
  list?: InvalidationRule | ChangedItem[];
  detail?: InvalidationRule | ChangedItem[];
  dashboard?: InvalidationRule | ChangedItem[];
  /** How the layouts load, where the rule doesn't say it. */
  loadParams?: ReloadOptions;
}

/** What a change elsewhere means for a layout: nothing, an end, or a load with these parameters. */
export function judgeLayout(
  { options, model, module }: Pick<ScreenLayout, 'options' | 'model' | 'module'>,
  { loadParams, ...rules }: Invalidation,
): undefined | 'obsolete' | ReloadParams {
  const rule = toRule(new Map(Object.entries(rules)).get(options.baseType ?? ''));
  if (!rule || !matches(rule, module, model?.id)) return undefined;
  return rule.isObsolete ? 'obsolete' : (rule.loadParams ?? loadParams ?? true);
}

function toRule(rule?: InvalidationRule | ChangedItem[]): InvalidationRule | undefined {
  return Array.isArray(rule) ? { items: rule } : rule;
}

function matches({ modules, modelIds, items }: InvalidationRule, module?: string, id?: string): boolean {
  if (!modules && !modelIds && !items) return true;
  const isInItem = (item: ChangedItem) => item.module === module && (!item.modelId || item.modelId === id);
  return Boolean(
    (module && modules?.includes(module)) || (id && modelIds?.includes(id)) || items?.some(isInItem),
  );
}

/** What two changes mean together for a layout that hasn't been shown in between. */
export function joinReloads(first: ReloadParams | undefined, second: ReloadParams): ReloadParams {
  if (!first || !isPartial(second)) return second;
  if (!isPartial(first)) return first;
  return { ...first, ...second, modules: union(first.modules, second.modules) };
}

function isPartial(reload: ReloadParams): reload is ReloadOptions {
  return reload !== true && Boolean(reload.partialLoad);
}
