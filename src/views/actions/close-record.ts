import { getClosedStatusValue } from '../../app/utils/modules';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { EditView } from '../edit/edit-view';

/** Ends an activity of a list. When the server refuses, it is as open as before. */
export async function closeRecord(list: ActionView, record: TarvoBean): Promise<void> {
  const former = record.get('status');
  const status = getClosedStatusValue(record.module || (list.module ?? ''));
  record.set({ status });
  try {
    await record.saveAsync(null, { fields: ['status'] });
  } catch {
    // Whoever watches the requests has told the user.
    record.set({ status: former });
    return;
  }
  const { collection } = list;
  if (!collection || !isFilteredOut(status, list)) return;
  collection.removeOutdated(record);
  if (!collection.length) list.loadData?.({ forceFetch: true });
}

/** Whether the list shows no records of that status. */
function isFilteredOut(status: unknown, list: ActionView): boolean {
  const filter = list.getCurrentState?.().filter ?? list.collection?.filterDef;
  return [filter].flat().some((clause) => {
    const excluded: unknown = Object(Object(clause).status).$not_in;
    return Array.isArray(excluded) && excluded.includes(status);
  });
}

/** Ends the activity that a form is about, together with what has been changed in it. */
export function closeAndSave(form: EditView, record: TarvoBean): void {
  record.set({ status: getClosedStatusValue(record.module) });
  form.save();
}
