import { cloneDeep, isEmpty, isString, omit, omitBy } from 'lodash-es';
import type { QueryParams, RequestMethod } from '../../api/record-requests';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import type { Bean } from '../bean';
import { BeanCollection } from '../bean-collection';
import type { FilterDefinition, SyncOptions } from '../sync-options';

/** A record or collection that can be loaded or saved. */
export type SyncTarget = Bean | BeanCollection;

type Parameters<Target> = Record<string, (options: SyncOptions, target: Target) => unknown>;

/**
 * The query parameters, with functions that get their values from the options. Parameters without a value aren't sent.
 */
const READ_PARAMETERS: Parameters<SyncTarget> = {
  view: ({ view }) => (isString(view) ? view : undefined),
  fields: ({ fields }) => fields?.join(','),
};

const LIST_PARAMETERS: Parameters<BeanCollection> = {
  offset: ({ offset }) => offset || undefined,
  max_num: ({ limit }) => limit || app.config.maxQueryResult,
  // Search results are sorted by relevance, whatever the list's order is.
  order_by: ({ query }, { orderBy }) =>
    orderBy?.field && !query ? `${orderBy.field}:${orderBy.direction}` : undefined,
  my_items: ({ myItems }) => (myItems ? '1' : undefined),
  favorites: ({ favorites }) => (favorites ? '1' : undefined),
  filter: ({ filterDef }) => toFilter(filterDef),
  q: ({ query }) => query || undefined,
  module_list: ({ module_list, query, params }, { module }) =>
    module_list?.join(',') ?? params?.module_list ?? (query ? module : undefined),
};

/** The query parameters for the options of a load or save. */
export function toParameters(method: RequestMethod, target: SyncTarget, options: SyncOptions): QueryParams {
  const isRead = method === 'read';
  return {
    erased_fields: 1,
    ...omit(options.params, 'q'),
    ...(options.viewed && { viewed: '1' }),
    ...(isRead && evaluate(READ_PARAMETERS, options, target)),
    ...(isRead && target instanceof BeanCollection && evaluate(LIST_PARAMETERS, options, target)),
  };
}

function evaluate<Target>(parameters: Parameters<Target>, options: SyncOptions, target: Target): QueryParams {
  const entries = Object.entries(parameters).map(([name, read]) => [name, read(options, target)]);
  return omitBy(Object.fromEntries(entries), (value) => value === undefined);
}

/**
 * The conditions of a filter as a list. They are copied, so that later changes to the filter don't affect the request.
 */
export function toFilter(definition: FilterDefinition | undefined): unknown[] | undefined {
  const filter = Array.isArray(definition) ? definition : (membersOf(definition).filter ?? definition);
  return isEmpty(filter) ? undefined : cloneDeep([filter].flat());
}
