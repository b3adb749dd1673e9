import { getClosedStatusValue } from '../../app/utils/modules';
import { getOptionText } from '../../fields/enum/option-text';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { EditView } from '../edit/edit-view';
import { saveQuietly } from './save-quietly';

/**
 * Closes an activity in a list. If the server rejects this, the activity is shown as open again. If somebody else has
 * changed the status, the user sees theirs and can decide again.
 */
export async function closeRecord(list: ActionView, record: TarvoBean): Promise<void> {
  const status = getClosedStatusValue(record.module || (list.module ?? ''));
  // Errors were reported, and the record shows what the server has.
  const isSaved = await saveQuietly(record, { status }).catch(() => true);
  if (!isSaved) tellOfStatus(record);
  const { collection } = list;
  if (record.get('status') !== status || !collection || !isFilteredOut(status, list)) return;
  collection.removeOutdated(record);
  if (!collection.length) list.loadData?.({ forceFetch: true });
}

function tellOfStatus(record: TarvoBean): void {
  const status = getOptionText(record.get('status'), { ...record.getFieldDefinition('status') });
  const messages = app.lang.get('WARN_STATUS_CHANGED', undefined, { status });
  app.alert.show('status_changed', { level: 'warning', messages, autoClose: true });
}

/** True if the list hides records with this status. */
function isFilteredOut(status: unknown, list: ActionView): boolean {
  const filter = list.getCurrentState?.().filter ?? list.collection?.filterDef;
  return [filter].flat().some((clause) => {
    const { $in: included, $not_in: excluded } = membersOf(membersOf(clause).status);
    const isLeftOut = Array.isArray(included) && !included.includes(status);
    return isLeftOut || (Array.isArray(excluded) && excluded.includes(status));
  });
}

/** Closes the activity that is being edited, and saves its other changes as well. */
export function closeAndSave(form: EditView, record: TarvoBean): void {
  record.set({ status: getClosedStatusValue(record.module) });
  form.save();
}
