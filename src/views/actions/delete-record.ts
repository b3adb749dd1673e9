import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

const MODULES_WITH_SERIES = ['Calls', 'Meetings'];

/** Whether a record is one of several that repeat. */
export function isInSeries(record: TarvoBean): boolean {
  return MODULES_WITH_SERIES.includes(record.module) && Boolean(record.get('repeat_type'));
}

/** Asks whether one event is to be deleted or all that belong to its series. */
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

/** Deletes a record when the user confirms it; of a recurring event the whole series, if that is wanted. */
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

/** Other events of the list can belong to the series. */
function deleteSeries(list: ActionView, record: TarvoBean): void {
  const success = () => list.loadData?.({ forceFetch: true });
  // Somebody else was faster.
  const error = (_record: TarvoBean, { isGone }: HttpError) => isGone && success();
  record.destroy({ params: { all_recurrences: true }, wait: true, success, error });
}
