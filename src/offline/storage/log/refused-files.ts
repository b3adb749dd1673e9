/*
 * Compares a failed change's attachment list before and after by file id, and yields the added
 * files only if the change does nothing but add them.
 */
import { differenceBy, omit } from 'lodash-es';
import { getMultiAttachmentFields } from '../../../framework/records/documents/multi-attachments';
import type { Attributes } from '../../../framework/records/model';
import { isFailed, isLinkRow, isServerFault, type LogRow } from '../../sql/log-row';
import { readList } from '../records/attachments';
import { listFields } from './waiting-changes';

/** The files that the server doesn't take, if nothing else is left of a change. */
export function listRefusedFiles(row: LogRow): Attributes[] {
  const [list] = getMultiAttachmentFields(row._tx_bean_module);
  const change = list && !isLinkRow(row) && row._tx_updated_fields?.[list.name];
  if (!change || !isFailed(row) || isServerFault(row)) return [];
  const others = listFields(omit(row._tx_updated_fields, list.name));
  const [former, present] = [readList(change.before), readList(change.after)];
  // A removed file counts as more: going from files 1 and 2 to 2 and 3 gives an empty result,
  // while going from 1 to 1 and 2 gives file 2.
  const isMore = others.length > 0 || differenceBy(former, present, 'id').length > 0;
  return isMore ? [] : differenceBy(present, former, 'id');
}
