import { getClosedStatusValue } from '../../app/utils/modules';
import { HttpError } from '../../framework/api/http-error';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { EditView } from '../edit/edit-view';

/** Ends an activity of a list. When the server refuses, it is as open as before. */
export async function closeRecord(list: ActionView, record: TarvoBean): Promise<void> {
  const status = getClosedStatusValue(record.module || (list.module ?? ''));
  await saveStatus(record, status);
  const { collection } = list;
  if (record.get('status') !== status || !collection || !isFilteredOut(status, list)) return;
  collection.removeOutdated(record);
  if (!collection.length) list.loadData?.({ forceFetch: true });
}

/** Whatever else somebody has changed since the list was loaded is no reason to refuse; another status is. */
async function saveStatus(record: TarvoBean, status: unknown): Promise<void> {
  const { status: former, date_modified } = record.attributes;
  record.set({ status });
  try {
    await record.saveAsync(null, { fields: ['status'], handlesConflicts: true });
  } catch (error) {
    // Whoever watches the requests has told the user, except of news from somebody else.
    const newer = error instanceof HttpError ? error.newerRecord : undefined;
    record.set({ status: former, ...newer }, { method: 'read' });
    const isNews = newer && newer.date_modified !== date_modified;
    if (isNews && newer.status === former) await saveStatus(record, status);
  }
}

/** Whether the list shows no records of that status. */
function isFilteredOut(status: unknown, list: ActionView): boolean {
  const filter = list.getCurrentState?.().filter ?? list.collection?.filterDef;
  return [filter].flat().some((clause) => {
    const excluded = membersOf(membersOf(clause).status).$not_in;
    return Array.isArray(excluded) && excluded.includes(status);
  });
}

/** Ends the activity that a form is about, together with what has been changed in it. */
export function closeAndSave(form: EditView, record: TarvoBean): void {
  record.set({ status: getClosedStatusValue(record.module) });
  form.save();
}
