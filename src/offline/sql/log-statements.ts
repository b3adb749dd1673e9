import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { parseJson } from './column-values';
import { type LogRow, NO_ERROR } from './log-row';
import { serviceTables } from './service-tables';
import { forIds, idents, marks } from './statement';

/** A statement that writes only these rows of the log, and leaves all others as they are and in their order. */
export interface RowStatement extends SqlStatement {
  txIds: string[];
}

const COLUMNS = serviceTables.log.columns.map(([name]) => name);
const ALL = idents(COLUMNS);

/** All rows, in the order of insertion, because the device's clock may be wrong. */
export function selectAllTransactions(): SqlStatement {
  return { sql: `SELECT ${ALL} FROM _tx_log ORDER BY rowid` };
}

/** Also works before the tables are updated. */
export function countTransactions(): SqlStatement {
  return { sql: 'SELECT COUNT(*) AS total FROM _tx_log' };
}

/** Several rows, in their order. */
export function selectTransactionsById(txIds: string[]): SqlStatement[] {
  return forIds(txIds, (some) => ({
    sql: `SELECT ${ALL} FROM _tx_log WHERE _tx_uid IN (${marks(some)}) ORDER BY rowid`,
    params: some,
  }));
}

export function insertTransaction(row: LogRow): RowStatement {
  const sql = `INSERT INTO _tx_log (${ALL}) VALUES (${marks(COLUMNS)})`;
  return { sql, params: toParams(row), txIds: [row._tx_uid] };
}

/** Adds a row directly behind another one. */
export function insertTransactionBehind(txId: string, row: LogRow): SqlStatement[] {
  const place = '(SELECT rowid FROM _tx_log WHERE _tx_uid = ?)';
  return [
    { sql: `UPDATE _tx_log SET rowid = -rowid - 1 WHERE rowid > ${place}`, params: [txId] },
    { sql: 'UPDATE _tx_log SET rowid = -rowid WHERE rowid < 0' },
    {
      sql: `INSERT INTO _tx_log (rowid, ${ALL}) VALUES (${place} + 1, ${marks(COLUMNS)})`,
      params: [txId, ...toParams(row)],
    },
  ];
}

/** Replaces a row without moving it. Pass its former id if it gets a new one. */
export function updateTransaction(row: LogRow, txId = row._tx_uid): SqlStatement | RowStatement {
  const changes = COLUMNS.map((column) => `"${column}" = ?`).join(', ');
  const sql = `UPDATE _tx_log SET ${changes} WHERE _tx_uid = ?`;
  return { sql, params: [...toParams(row), txId], ...(txId === row._tx_uid && { txIds: [txId] }) };
}

/** Replaces what a row says about the attempts to send it. */
export function updateSent({ _tx_uid }: LogRow, sent: LogRow['_tx_sent']): RowStatement {
  const sql = 'UPDATE _tx_log SET _tx_sent = ? WHERE _tx_uid = ?';
  return { sql, params: [sent && JSON.stringify(sent), _tx_uid], txIds: [_tx_uid] };
}

/** Lets all changes with one of these errors be sent again. */
export function forgetErrors(errors: string[]): SqlStatement {
  const changes = Object.keys(NO_ERROR).map((column) => `${column} = ?`);
  return {
    sql: `UPDATE _tx_log SET ${changes.join(', ')} WHERE _tx_error IN (${marks(errors)})`,
    params: [...Object.values(NO_ERROR), ...errors],
  };
}

export function deleteTransactions(txIds: string[]): SqlStatement[] {
  return forIds(txIds, (some) => ({
    sql: `DELETE FROM _tx_log WHERE _tx_uid IN (${marks(some)})`,
    params: some,
    txIds: some,
  }));
}

function toParams(row: LogRow) {
  const { _tx_updated_fields, _tx_sent } = row;
  const fields = _tx_updated_fields && JSON.stringify(_tx_updated_fields);
  const values: SqlRow = {
    ...row,
    _tx_updated_fields: fields,
    _tx_sent: _tx_sent && JSON.stringify(_tx_sent),
  };
  return COLUMNS.map((column) => values[column] ?? null);
}

export function toLogRow(row: SqlRow): LogRow {
  // Only this layer writes to the table, so the rows have the right type.
  return {
    ...row,
    _tx_updated_fields: parseJson(row._tx_updated_fields) ?? null,
    _tx_sent: parseJson(row._tx_sent) ?? null,
  } as LogRow;
}
