import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

const MODULES_WITH_SERIES = ['Calls', 'Meetings'];

/** True if the record is part of a recurring series. */
export function isInSeries(record: TarvoBean): boolean {
  return MODULES_WITH_SERIES.includes(record.module) && Boolean(record.get('repeat_type'));
}

/**
 * The options for changing or deleting all events of a series. That can't wait on the device, which would only change
 * this event there. A series that the server doesn't have yet has no others.
 */
export function reachSeries(record?: TarvoBean): Pick<SaveOptions<TarvoBean>, 'params' | 'apiOptions'> {
  const neverWaits = Boolean(record?.get('date_modified'));
  return { params: { all_recurrences: true }, apiOptions: { neverWaits } };
}

/** Asks whether to delete a single event or its whole series. */
export function askAboutSeries({
  deleteOne,
  deleteAll,
}: Record<'deleteOne' | 'deleteAll', () => void>): void {
  const ways = [
    { label: 'LBL_DELETE_BUTTON', run: deleteOne },
    { label: 'LBL_MOBILE_DELETE_ALL_OCCURRENCES', run: deleteAll },
  ];
  app.dialogs.showActionSheet(
    ways.map(({ label }) => app.lang.get(label)),
    { title: app.lang.get('LBL_MOBILE_DELETE_CONFIRM'), onSelectCb: (index) => ways[index]?.run() },
  );
}

/**
 * Asks the user to confirm and deletes a record. For a recurring event, the user can choose to delete the whole series.
 */
export function deleteRecord(list: ActionView, record: TarvoBean): void {
  if (!isInSeries(record) || !isOnline()) {
    list._deleteRecord?.(record);
    return;
  }
  list.closeContextMenu?.();
  askAboutSeries({
    deleteOne: () => list._deleteRecord?.(record),
    deleteAll: () => deleteSeries(list, record),
  });
}

/** Deletes a series and reloads the list, which may contain other events of it. */
function deleteSeries(list: ActionView, record: TarvoBean): void {
  const reload = () => list.loadData?.({ forceFetch: true });
  // After an error, too: somebody else may have deleted the record, or only the server's answer was lost.
  record.destroy({ ...reachSeries(record), wait: true, success: reload, error: reload });
}
