import { isString, partition } from 'lodash-es';
import { app } from '../../framework/app';
import { deepCopy } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { type InitialFilter, populateFilter } from './populate-filter';
import type { SavedFilter } from './saved-filter';

/** A group of filters in a module's metadata. */
interface FilterGroup {
  filters?: SavedFilter[];
  /** The initial filter of lists. */
  default_filter?: string;
  /** If false, users can't create their own filters. */
  create?: boolean;
}

/** The filters that exist without the user creating any, and the initial one. */
export interface ReadyFilters {
  filters: SavedFilter[];
  defaultId?: string;
}

export const ALL_RECORDS = 'all_records';
export const RECENTLY_VIEWED = 'recently_viewed';

/** Search results and recently viewed records: lists with records of several modules. */
export function isSearchModule(module: string): boolean {
  return module === 'Search' || module === 'Recents';
}

export function getFilterGroups(module: string): Record<string, FilterGroup> {
  const groups = Object.entries(app.metadata.getModule(module, 'filters') ?? {});
  return Object.fromEntries(groups.map(([name, group]) => [name, readGroup(group?.meta)]));
}

function readGroup(meta: unknown): FilterGroup {
  const { filters, default_filter, create } = membersOf(meta);
  return {
    filters: Array.isArray(filters) ? filters : undefined,
    default_filter: isString(default_filter) ? default_filter : undefined,
    create: create !== false,
  };
}

/** The module's own filters, after those that every module has. A record picker can define its initial filter. */
export function getMetadataFilters(module: string, initial?: InitialFilter): ReadyFilters {
  const groups = getFilterGroups(module);
  const all = deepCopy(Object.values(groups).flatMap(({ filters = [] }) => filters));
  const chosen = all.find(({ id }) => id === initial?.initial_filter);
  const populated = chosen && initial && populateFilter(chosen, initial);
  const offered = all
    .map((filter) => (populated && filter === chosen ? populated : filter))
    .filter((filter) => isSupported(module, filter.id))
    .filter(({ id, editable, is_template }) => editable === false || !is_template || id === populated?.id);
  const basicIds = new Set(groups.basic?.filters?.map(({ id }) => id));
  const [basic, others] = partition(offered, ({ id }) => basicIds.has(id));
  return {
    filters: [...basic, ...others].map((filter) => ({
      ...filter,
      name: translate(filter.id === 'favorites' ? 'LBL_FAVORITES_FILTER' : filter.name, module),
      filter_definition: [filter.filter_definition ?? []].flat(),
    })),
    defaultId: populated?.id ?? groups.default?.default_filter,
  };
}

/** Filter labels that all modules share take precedence over the module's own labels. */
function translate(label: string, module: string): string {
  const names = { module: app.lang.getModuleName(module, { plural: true }) };
  const text = app.lang.get(label, 'Filters', names);
  return text === label ? app.lang.get(label, module, names) : text;
}

/** Filters that need no metadata, because every server supports their parameters. */
export function getCompatibleFilters(module: string): SavedFilter[] {
  const records = isSearchModule(module)
    ? app.lang.get('LBL_RECORDS')
    : app.lang.getModuleName(module, { plural: true });
  const getName = (label: string) => app.lang.get(label, undefined, { module: records });
  const filters: SavedFilter[] = [
    { id: ALL_RECORDS, name: getName('LBL_LISTVIEW_FILTER_ALL') },
    { id: 'favorites', name: getName('LBL_FAVORITES_FILTER'), params: { favorites: true } },
    { id: 'assigned_to_me', name: getName('LBL_ASSIGNED_TO_ME'), params: { my_items: true } },
  ];
  return filters.filter(({ id }) => isSupported(module, id));
}

/** The records of all modules that the user has viewed recently. */
export function getRecentsFilter(): SavedFilter {
  const params = { view: 'list', recents: true, detailedFetch: true };
  return { id: RECENTLY_VIEWED, name: app.lang.get('LBL_RECENTLY_VIEWED'), params };
}

/** A search covers all modules, so it can always be limited to favorites or the user's own records. */
function isSupported(module: string, filterId: string): boolean {
  if (isSearchModule(module)) return true;
  if (filterId === 'favorites') return Boolean(app.metadata.getModule(module, 'favoritesEnabled'));
  if (filterId === 'assigned_to_me') return 'assigned_user_id' in app.metadata.getField({ module });
  return true;
}
