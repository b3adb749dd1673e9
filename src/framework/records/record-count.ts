import type { RequestCallbacks } from '../api/record-requests';
import { app } from '../app';
import { membersOf } from '../utils/members';
import type { BeanCollection } from './bean-collection';
import type { Attributes } from './model';
import { hasMoreRecords } from './offsets';
import { toFilter } from './sync/query-parameters';
import type { FilterDefinition, SyncSettings } from './sync-options';

/** Options of a count in addition to its callbacks: a filter, and query parameters. */
export interface CountOptions extends Pick<RequestCallbacks, 'error' | 'complete'> {
  filterDef?: FilterDefinition;
  success?: (total: number) => void;
  [parameter: string]: unknown;
}

export interface ProbeOptions extends SyncSettings, Pick<RequestCallbacks, 'error'> {
  success?: (hasEnough: boolean, found: { length: number; hasMore: boolean }) => void;
}

export function fetchTotal(list: BeanCollection, options: CountOptions = {}): void {
  const { success, error, complete, filterDef = list.filterDef, ...parameters } = options;
  if (list.total !== null && success) {
    success(list.total);
    return;
  }
  const onAnswer = (answer: unknown) => {
    list.total = Number.parseInt(String(membersOf(answer).record_count), 10);
    success?.(list.total);
  };
  const owner = list.link?.bean;
  const path = owner?.id && list.link ? { id: owner.id, link: list.link.name } : null;
  const callbacks = { success: onAnswer, error, complete };
  app.api.count(owner?.module ?? list.module, path, callbacks, {
    ...parameters,
    filter: toFilter(filterDef),
  });
}

export function hasAtLeast(list: BeanCollection, count: number, options: ProbeOptions = {}): void {
  const { success, error, complete, view: _view, ...settings } = options;
  const params = app.data.parseOptionsForSync('read', list, {
    ...settings,
    fields: ['id'],
    filter: options.filterDef ?? list.filterDef,
    limit: options.limit ?? count,
  });
  const onAnswer = ({ records = [], next_offset }: { records?: Attributes[]; next_offset?: number } = {}) => {
    success?.(records.length >= count, { length: records.length, hasMore: hasMoreRecords(next_offset) });
    list.reset([], { silent: true });
  };
  const callbacks = { success: onAnswer, error, complete };
  const owner = list.link?.bean;
  if (owner?.id && list.link) {
    const path = { id: owner.id, link: list.link.name };
    app.api.relationships('read', owner.module, path, params, callbacks);
  } else {
    app.api.records('read', list.module, {}, params, callbacks);
  }
}
