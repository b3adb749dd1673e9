import { omit } from 'lodash-es';
import type { SqlRow } from '../../../plugins/platform-calls';
import { parseJson } from '../../sql/column-values';

/**
 * The columns of a deal that the device shows differently because of its line items, as the server has them, with their currency
 * and the date of that version.
 */
export function readServerTotals(row: SqlRow = {}): SqlRow {
  return (parseJson(row._server_totals) as SqlRow | undefined) ?? {};
}

/** A stored row with the totals that the server has. */
export function withServerTotals(row: SqlRow): SqlRow {
  return { ...row, ...omit(readServerTotals(row), 'currency_id', 'date_modified'), _server_totals: null };
}
