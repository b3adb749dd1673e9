import { mapValues, pick } from 'lodash-es';
import type { SqlRow } from '../../../plugins/platform-calls';
import { isLinkRow, type LogRow, type PassedValues } from '../../sql/log-row';

/** What a change does to records that have no change of their own for it. */
export function listPassedOn(row: LogRow): PassedValues[] {
  if (isLinkRow(row)) return [];
  return Object.values(row._tx_updated_fields ?? {}).flatMap(({ passedOn = [] }) => passedOn);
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

/** The same change, if the other record had these columns before. */
export function passOnAgain(row: LogRow, id: string, state: SqlRow): LogRow {
  if (isLinkRow(row)) return row;
  const renew = (passed: PassedValues): PassedValues =>
    passed.id === id ? { ...passed, before: pick(state, Object.keys(passed.after)) } : passed;
  const changes = mapValues(row._tx_updated_fields ?? {}, (change) =>
    change.passedOn ? { ...change, passedOn: change.passedOn.map(renew) } : change,
  );
  return { ...row, _tx_updated_fields: changes };
}
