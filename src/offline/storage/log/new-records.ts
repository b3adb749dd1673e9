import { mapValues } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import { getShownColumns } from '../../sql/links';
import { type FieldChanges, markSeries, NO_ERROR, NO_LINK, type RecordRow } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';

const NOT_FOUND = '404';

/** Puts later changes into a new record that the server doesn't have yet. */
export function completeRecord(model: OfflineModel, created: RecordRow, changes: FieldChanges): RecordRow {
  const added = mapValues(changes, ({ after }) => ({ before: null, after }));
  // The record was created through a link of another one. That is deleted and won't come back, or isn't the partner any more.
  const link = model.link(created._tx_related_module ?? '', created._tx_link ?? '');
  const isMoved = link && getShownColumns(link, 'related').some((column) => column in changes);
  const path = created._tx_error === NOT_FOUND || isMoved ? NO_LINK : {};
  const _tx_updated_fields = { ...created._tx_updated_fields, ...added };
  return { ...created, ...path, _tx_updated_fields, ...NO_ERROR };
}

/** A deletion names the first event as well: if the answer to that was lost, it is sent again before. */
export function markDeletedSeries({ repeat_type, repeat_parent_id: first }: Attributes = {}): FieldChanges {
  const mark = markSeries(repeat_type);
  return first ? { ...mark, repeat_parent_id: { before: first, after: first } } : mark;
}
