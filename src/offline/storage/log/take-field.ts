import { omit } from 'lodash-es';
import type { SqlStatement } from '../../../plugins/platform-calls';
import { type FieldChange, type FieldChanges, isLinkRow, type LogRow, SyncActions } from '../../sql/log-row';
import { deleteTransactions, updateTransaction } from '../../sql/log-statements';
import { fileEntryOf, listFields } from './waiting-changes';

/** Removes the changes of one field from the waiting rows of a record, and returns them. Rows with other changes stay. */
export function takeField(
  rows: LogRow[],
  id: string,
  field: string,
): { statements: SqlStatement[]; former: FieldChange[] } {
  const changing = rows.filter((row) => row._tx_bean_id === id && !isLinkRow(row) && hasField(row, field));
  const statements = changing.flatMap((row) => {
    const rest = omit(row._tx_updated_fields, field, fileEntryOf(field));
    const isEmpty = row._tx_action === SyncActions.UPDATE && !listFields(rest).length;
    return isEmpty
      ? deleteTransactions([row._tx_uid])
      : updateTransaction({ ...row, _tx_updated_fields: rest } as LogRow);
  });
  const former = changing.flatMap((row) => (row._tx_updated_fields as FieldChanges | null)?.[field] ?? []);
  return { statements, former };
}

function hasField({ _tx_updated_fields }: LogRow, field: string): boolean {
  return Object.hasOwn(_tx_updated_fields ?? {}, field);
}
