import { getClosedStatusValue } from '../../app/utils/modules';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { EditView } from '../edit/edit-view';
import { saveQuietly } from './save-quietly';

/** Closes an activity in a list. If the server rejects this, the activity is shown as open again. */
export async function closeRecord(list: ActionView, record: TarvoBean): Promise<void> {
  const status = getClosedStatusValue(record.module || (list.module ?? ''));
  // Errors were reported, and the record shows what the server has.
  await saveQuietly(record, { status }).catch(() => {});
  const { collection } = list;
  if (record.get('status') !== status || !collection || !isFilteredOut(status, list)) return;
  collection.removeOutdated(record);
  if (!collection.length) list.loadData?.({ forceFetch: true });
}

/** True if the list hides records with this status. */
function isFilteredOut(status: unknown, list: ActionView): boolean {
  const filter = list.getCurrentState?.().filter ?? list.collection?.filterDef;
  return [filter].flat().some((clause) => {
    const excluded = membersOf(membersOf(clause).status).$not_in;
    return Array.isArray(excluded) && excluded.includes(status);
  });
}

/** Closes the activity that is being edited, and saves its other changes as well. */
export function closeAndSave(form: EditView, record: TarvoBean): void {
  record.set({ status: getClosedStatusValue(record.module) });
  form.save();
}
