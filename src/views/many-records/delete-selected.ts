import { difference, sortBy } from 'lodash-es';
import { nameSeveral } from '../../app/utils/names-in-sentences';
import { forgetRecord } from '../../app/utils/records';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { InnerListView } from '../list/inner-list-view';
import { type DeletionResult, deleteRecords } from './delete-records';
import { SESSION_ENDED } from './read-records';

const OVERLAY = 'mass_delete';
const PROGRESS = 'mass_delete_progress';

/** Deletes the selected records after the user confirms, and reports the result. */
export async function deleteSelected(list: InnerListView, selected: BeanCollection): Promise<void> {
  const names = nameSeveral(sortForQuestion(list, selected));
  const question = `${app.lang.get('LBL_ACTIONS_SELECT_DELETE_CONFIRM')}\n\n${names}`;
  const action = app.lang.get('LBL_DELETE_BUTTON');
  if (!(await app.dialogs.showConfirm(question, { action, isDestructive: true }))) return;
  const records = [...selected.models];
  app.overlayManager.show(OVERLAY);
  try {
    const result = await deleteRecords(records, selected.module, (count) => {
      const messages = app.lang.get('LBL_ACTIONS_MASS_DELETE_PROGRESS', undefined, {
        count,
        total: records.length,
      });
      app.alert.show(PROGRESS, {
        level: 'load',
        messages,
        autoClose: false,
        closeable: false,
        forceUpdate: true,
      });
    });
    await forgetDeleted(result.deleted, selected.module);
    // The record beside the list may be among the deleted ones. Its screen closes with its alerts, so show the result
    // last.
    showResult(result);
  } finally {
    app.alert.dismiss(PROGRESS);
    app.overlayManager.hide(OVERLAY);
    list.trigger('multiselect:list:reload');
  }
}

/** The records that will be deleted. Those that the list doesn't show come first. */
function sortForQuestion(list: InnerListView, selected: BeanCollection): TarvoBean[] {
  const unseen = list.getUnloadedSelection();
  return sortBy(
    selected.filter((record) => record.hasDeleteAccess()),
    ({ id = '' }) => !unseen.includes(id),
  );
}

function showResult({ deleted, kept, unclear, leftOut, error }: DeletionResult): void {
  if (error && error.status >= 500) {
    const messages = ['ERR_HTTP_500_TEXT_LINE1', 'ERR_HTTP_500_TEXT_LINE2'].map((label) =>
      app.lang.get(label),
    );
    app.alert.show('mass_delete_error', { level: 'error', messages, autoClose: true });
  } else if (error && error.code !== SESSION_ENDED) {
    app.error.handleHttpError(error, undefined, { forceAlert: true });
  }
  const messages = [
    deleted.length && app.lang.get('TPL_MASSDELETE_SUCCESS', undefined, { num: deleted.length }),
    kept.length && app.lang.get('LBL_MOBILE_MASS_DELETE_FAILED', undefined, { count: kept.length }),
    unclear.length && app.lang.get('LBL_MOBILE_MASS_DELETE_UNCLEAR', undefined, { count: unclear.length }),
    leftOut.length &&
      app.lang.get('TPL_MASSUPDATE_WARNING_PERMISSION', undefined, { remain: leftOut.length }),
  ].filter((text) => typeof text === 'string');
  const level = kept.length || unclear.length || leftOut.length ? 'warning' : 'success';
  if (messages.length) app.alert.show('mass_delete_alert', { level, messages, autoClose: true });
}

async function forgetDeleted(records: TarvoBean[], module: string): Promise<void> {
  for (const record of records) forgetRecord(record);
  const ids = records.flatMap(({ id }) => id ?? []);
  const storage = app.offlineEnabled && app.offline?.storage;
  if (!storage || !ids.length) return;
  const removed = await storage.copies.remove(module, ids);
  if (!storage.records.isKept(module)) return;
  // The device keeps records with waiting changes. The deletion ends these changes.
  for (const id of difference(ids, removed)) await storage.changes.delete(module, id);
}
