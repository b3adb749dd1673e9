import { mapValues, reject } from 'lodash-es';
import { type FieldChanges, isLinkRow, type LogRow, type PassedValues } from '../../sql/log-row';

/** What a change does to records that have no change of their own for it. */
export function listPassedOn(row: LogRow): PassedValues[] {
  return isLinkRow(row) ? [] : listPassedValues(row._tx_updated_fields);
}

export function listPassedValues(changes: FieldChanges | null): PassedValues[] {
  return Object.values(changes ?? {}).flatMap(({ passedOn = [] }) => passedOn);
}

/** The columns that a change sets in such a record. */
export function readPassedOn(
  row: LogRow,
  id: string,
  side: 'before' | 'after',
): PassedValues['before' | 'after'] {
  const own = listPassedOn(row).filter((passed) => passed.id === id);
  return Object.assign({}, ...own.map((passed) => passed[side]));
}

/** The same changes without what they do to this record. */
export function forgetPassedOn(changes: FieldChanges | null, id: string): FieldChanges {
  return mapValues(changes ?? {}, (change) =>
    change.passedOn ? { ...change, passedOn: reject(change.passedOn, { id }) } : change,
  );
}
