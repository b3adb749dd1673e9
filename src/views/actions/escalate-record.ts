import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { reloadBelow } from '../drafts/draft-place';
import { openForm } from './dynamic-forms';

const MODULE = 'Escalations';

/** Opens the form in which the user explains why a record needs escalation. */
export async function escalateRecord(_view: ActionView, record: TarvoBean): Promise<void> {
  const { id, module } = record;
  const values = { parent_type: module, parent_id: id, parent_name: getRecordName(record) };
  await openForm(
    MODULE,
    { model: app.data.createBean(MODULE, values), create: true },
    // The server has now marked the record as escalated.
    { onSaved: reloadBelow },
  );
}
