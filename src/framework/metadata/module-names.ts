import { union } from 'lodash-es';
import { app } from '../app';
import type { ModuleFlags } from './metadata-types';

type ModuleFlag = keyof ModuleFlags;
export type ModuleFilter = ModuleFlag | `!${ModuleFlag}`;

export interface ModuleNamesOptions {
  /** Flags that the modules must have, or must not have if they start with "!". */
  filter?: ModuleFilter | ModuleFilter[];
  /** Only returns modules for which the user has this access. */
  access?: string;
}

type ModulesInfo = Record<string, ModuleFlags>;

interface Condition {
  flag: ModuleFlag;
  isNegated: boolean;
}

const FLAGS: ModuleFlag[] = ['enabled', 'visible', 'display_tab', 'show_subpanels', 'quick_create'];

/** The names of the modules that match all filters. Tabs are in the order that the user chose. */
export function getModuleNames(
  info: ModulesInfo | undefined,
  { filter = [], access }: ModuleNamesOptions,
): string[] {
  const userModules = app.user.get('module_list') ?? [];
  const conditions = [filter].flat().flatMap(toCondition);
  const names = info
    ? orderByUser(findModules(info, conditions, access), conditions, userModules)
    : userModules;
  return names.filter((name) => !access || app.acl.hasAccess(access, name));
}

function toCondition(filter: string): Condition[] {
  const flag = FLAGS.find((name) => filter === name || filter === `!${name}`);
  if (flag) return [{ flag, isNegated: filter !== flag }];
  if (filter) app.logger.warn(`Can't filter getModuleNames by ${filter}`);
  return [];
}

function findModules(info: ModulesInfo, conditions: Condition[], access?: string): string[] {
  let names = Object.keys(info).filter((name) => name !== '_hash');
  for (const { flag, isNegated } of conditions) {
    // A negated flag also matches modules that the user can't access or has no tab for.
    const excluded = isNegated ? getModuleNames(info, { filter: flag, access }) : [];
    names = names.filter((name) => (isNegated ? !excluded.includes(name) : info[name]?.[flag]));
  }
  return names;
}

/** Tabs are in the user's order. Without any filter, the user's modules come first. */
function orderByUser(names: string[], conditions: Condition[], userModules: string[]): string[] {
  if (!userModules.length) return names;
  if (conditions.some(({ flag, isNegated }) => flag === 'display_tab' && !isNegated)) {
    return userModules.filter((name) => names.includes(name));
  }
  return conditions.length ? names : union(userModules, names);
}
