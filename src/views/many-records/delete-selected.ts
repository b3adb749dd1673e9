import { forgetRecord } from '../../app/utils/records';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { InnerListView } from '../list/inner-list-view';
import { type DeletionResult, deleteRecords } from './delete-records';

const OVERLAY = 'mass_delete';
const PROGRESS = 'mass_delete_progress';

/** Deletes the selected records when the user confirms it, and says what has become of them. */
export async function deleteSelected(list: InnerListView, selected: BeanCollection): Promise<void> {
  const question = app.lang.get('LBL_ACTIONS_SELECT_DELETE_CONFIRM');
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
    await forgetDeleted(result, selected.module);
    // The record beside the list can have been one of them: its screen takes its alerts along.
    showResult(result);
  } finally {
    app.alert.dismiss(PROGRESS);
    app.overlayManager.hide(OVERLAY);
    list.trigger('multiselect:list:reload');
  }
}

function showResult({ sent, failedCount, leftOut, error }: DeletionResult): void {
  if (error) {
    const unknown = ['ERR_HTTP_500_TEXT_LINE1', 'ERR_HTTP_500_TEXT_LINE2'].map((label) =>
      app.lang.get(label),
    );
    const messages = (error.status === 422 && error.message) || unknown;
    app.alert.show('mass_delete_error', { level: 'error', messages, autoClose: true });
  }
  const deleted = sent.length - failedCount;
  const messages = [
    deleted && app.lang.get('TPL_MASSDELETE_SUCCESS', undefined, { num: deleted }),
    failedCount && app.lang.get('LBL_MOBILE_MASS_DELETE_FAILED', undefined, { count: failedCount }),
    leftOut.length &&
      app.lang.get('TPL_MASSUPDATE_WARNING_PERMISSION', undefined, { remain: leftOut.length }),
  ].filter((text) => typeof text === 'string');
  const level = failedCount || leftOut.length ? 'warning' : 'success';
  if (messages.length) app.alert.show('mass_delete_alert', { level, messages, autoClose: true });
}

/** The server doesn't say which records are still there: then the device finds out with the next exchange. */
async function forgetDeleted({ sent, failedCount }: DeletionResult, module: string): Promise<void> {
  if (failedCount) return;
  for (const record of sent) forgetRecord(record);
  const ids = sent.flatMap(({ id }) => id ?? []);
  if (app.offlineEnabled && ids.length) await app.offline?.storage?.copies.remove(module, ids);
}
