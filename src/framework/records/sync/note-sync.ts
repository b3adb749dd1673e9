/*
 * Reduces a request to its method, module, ids and paging, and adds the name of the mark if it
 * changes one. Details without a value are dropped before the breadcrumb is added.
 */
import { pickBy } from 'lodash-es';
import type { RequestMethod } from '../../api/record-requests';
import { addCrashReportBreadcrumb } from '../../breadcrumbs';
import { Bean } from '../bean';
import type { SyncOptions } from '../sync-options';
import type { SyncTarget } from './query-parameters';

/** Adds the request to the crash report's trail: only which records, never their values or search terms. */
export function noteSync(method: RequestMethod, target: SyncTarget, options: SyncOptions): void {
  const record = target instanceof Bean ? target : undefined;
  const { link, id } = record ?? {};
  const { limit, myItems, offset } = options;
  const details = {
    module: target.module,
    modelId: id,
    limit,
    myItems,
    offset,
    link: options.relate && link?.name,
    parentModule: options.relate && link?.bean?.module,
    parentId: options.relate && link?.bean?.id,
    action: nameFlag(record, options),
  };
  // This drops all falsy values, so an `offset` of 0 doesn't appear, nor do the link details
  // without `relate`.
  addCrashReportBreadcrumb('data-manager.sync', { method, ...pickBy(details) });
}

function nameFlag(record: Bean | undefined, { favorite, following }: SyncOptions): string | undefined {
  // The record's current value gives the name: a set `my_favorite` means 'favorite', an empty one
  // 'unfavorite'.
  if (favorite) return record?.get('my_favorite') ? 'favorite' : 'unfavorite';
  if (following) return record?.get('following') ? 'follow' : 'unfollow';
  return undefined;
}
