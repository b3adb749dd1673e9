import { getClosedStatusValue } from '../../app/utils/modules';
import { HttpError } from '../../framework/api/http-error';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { EditView } from '../edit/edit-view';

/** Closes an activity in a list. If the server rejects this, the activity is shown as open again. */
export async function closeRecord(list: ActionView, record: TarvoBean): Promise<void> {
  const status = getClosedStatusValue(record.module || (list.module ?? ''));
  await saveStatus(record, status);
  const { collection } = list;
  if (record.get('status') !== status || !collection || !isFilteredOut(status, list)) return;
  collection.removeOutdated(record);
  if (!collection.length) list.loadData?.({ forceFetch: true });
}

/** Saves the status even if another user has changed the record meanwhile, unless they have changed the status. */
async function saveStatus(record: TarvoBean, status: unknown): Promise<void> {
  const { status: former, date_modified } = record.attributes;
  record.set({ status });
  try {
    await record.saveAsync(null, { fields: ['status'], handlesConflicts: true });
  } catch (error) {
    // Errors have already been reported to the user, except a conflict with another user's change.
    const newer = error instanceof HttpError ? error.newerRecord : undefined;
    record.set({ status: former, ...newer }, { method: 'read' });
    const isNews = newer && newer.date_modified !== date_modified;
    if (isNews && newer.status === former) await saveStatus(record, status);
  }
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
