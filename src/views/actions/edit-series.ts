import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { awaitAnswer } from '../../framework/api/await-answer';
import { HttpError } from '../../framework/api/http-error';
import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Endpoint } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import { openOnTop } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import { tellOfRefusal } from './dynamic-forms';

/** The events of a series that is being edited as a whole. */
export interface OpenedSeries {
  /** The first event, which has the rule. */
  modelId: string;
  /** The event from which the form was opened. */
  laterEventId?: string;
}

/** Opens the first event of a series, to edit all of its events. */
export async function editSeries(_view: ActionView, { module, id, attributes }: TarvoBean): Promise<void> {
  const { repeat_parent_id: first } = attributes;
  await openSeries({ modelId: String(first || id), laterEventId: first ? id : undefined }, { module });
}

export async function openSeries(series: OpenedSeries, { module, place }: Opening): Promise<void> {
  if (!app.acl.hasAccess('edit', module)) {
    tellOfRefusal('ERR_EDIT_REFUSED', module);
    return;
  }
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return;
  const { modelId, laterEventId } = series;
  const model = app.data.createBean(module, { id: modelId });
  if (laterEventId) findFirst(model, laterEventId);
  const context = new Context({ ...series, module, model, isParentRecurrence: true }).prepare();
  const title = app.lang.get('LBL_EDIT_ALL_RECURRENCES');
  const headerConfig = { title, save: true, cancel: true, mainMenu: false };
  openOnTop({ module, series, place }, { view, baseType: 'edit', module, context, headerConfig });
}

/** Lets a record load the first event of a series, which may be another one by then. */
export function findFirst(record: TarvoBean, laterEventId: string): void {
  record.setOption({ endpoint: readFirst(record, laterEventId), isServerFirst: true });
}

/** Loads the last events of a series, with their starts. Returns none if the server can't be reached. */
export async function readLaterEvents({ module, id }: TarvoBean): Promise<TarvoBean[]> {
  if (!isOnline()) return [];
  const events = app.data.createBeanCollection(module);
  events.orderBy = { field: 'date_start', direction: 'desc' };
  const filter = [{ repeat_parent_id: String(id) }];
  const params = { skipOfflineRead: true, skipOfflineSave: true };
  await events.fetchAsync({ fields: ['date_start'], filter, params, backgroundSync: true }).catch(logError);
  return events.models;
}

/**
 * Loads the first event of a series. If somebody has deleted it, another one has become the first, and the server's version of
 * the later event names that.
 */
function readFirst(record: TarvoBean, laterEventId: string): Endpoint {
  const { id: formerId } = record;
  return (method, _record, { params, apiOptions }, callbacks) => {
    let request!: RequestHandle;
    const read = (id?: string) => {
      // Whatever the app learns about a deleted event no longer concerns the form.
      record.set({ id }, { silent: true });
      return awaitAnswer((heard) => {
        request = app.api.records(method, record.module, { id }, params, heard, apiOptions);
      });
    };
    const find = async () => {
      try {
        return await read(formerId);
      } catch (error) {
        if (!(error instanceof HttpError && error.isGone)) throw error;
      }
      const later = await read(laterEventId);
      const { repeat_parent_id: first } = membersOf(later);
      return first ? read(String(first)) : later;
    };
    const finish = (answer: unknown) => {
      // From now on, the form is about this event.
      record.setOption({ endpoint: undefined, isServerFirst: undefined });
      callbacks.success(answer, request);
    };
    find()
      .then(finish, callbacks.error)
      .finally(() => callbacks.complete(request));
    return request;
  };
}
