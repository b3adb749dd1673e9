import { omit } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow } from '../../../plugins/platform-calls';
import { parseJson } from '../../sql/column-values';

/**
 * The columns of a deal that the device shows differently because of its line items, as the server has them, with their currency
 * and the date of that version.
 */
export function readServerTotals(row: SqlRow = {}): SqlRow {
  return omit(parseJson(row._server_totals) as SqlRow | undefined, 'theirs');
}

/** Other users' versions of line items that these totals include, while the user's own changes of them wait. */
export function readTheirItems(row: SqlRow): Attributes[] {
  const { theirs = [] } = (parseJson(row._server_totals) ?? {}) as { theirs?: Attributes[] };
  return theirs;
}

export function writeServerTotals(totals: SqlRow, theirs: Attributes[]): string {
  return JSON.stringify({ ...totals, ...(theirs.length && { theirs }) });
}

/** A stored row with the totals that the server has. */
export function withServerTotals(row: SqlRow): SqlRow {
  return { ...row, ...omit(readServerTotals(row), 'currency_id', 'date_modified'), _server_totals: null };
}
