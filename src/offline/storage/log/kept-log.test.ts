import { expect, test } from 'vitest';
import type { SqlStatement } from '../../../plugins/platform-calls';
import { type LogRow, NO_ERROR, NO_LINK, SyncActions } from '../../sql/log-row';
import {
  deleteTransactions,
  forgetErrors,
  insertTransaction,
  insertTransactionBehind,
  updateSent,
  updateTransaction,
} from '../../sql/log-statements';
import { createTestStorage } from '../test-storage';
import { KeptLog } from './kept-log';

const createRow = (id: string): LogRow => ({
  ...{ _tx_uid: id, _tx_ts: '', _tx_sent: null, ...NO_ERROR, ...NO_LINK },
  ...{
    _tx_action: SyncActions.UPDATE,
    _tx_bean_module: 'Accounts',
    _tx_bean_id: 'a1',
    _tx_updated_fields: {},
  },
});

const refused = { ...createRow('2'), _tx_error: '403', _tx_error_count: 1 };

/** Writes to the log, with the number of rows that are read afterwards. */
const WRITES: [statements: SqlStatement[], count: number][] = [
  [['1', '2', '3'].map((id) => insertTransaction(createRow(id))), 3],
  [[], 0],
  [[updateTransaction(refused)], 1],
  [[updateSent(createRow('3'), [{ name: 'Sails' }])], 1],
  [insertTransactionBehind('1', createRow('4')), 4],
  [[updateTransaction(createRow('5'), '1')], 4],
  [[forgetErrors(['403'])], 4],
  [[...deleteTransactions(['3']), insertTransaction(createRow('6'))], 1],
  [[{ sql: 'DELETE FROM "_tx_log"' }], 0],
];

test('the log is what the device has stored, and only reads what was written', async () => {
  const { database } = await createTestStorage();
  const select = (statements: SqlStatement[]) => database.transaction(statements);
  let count = 0;
  const log = new KeptLog(async (statements) => {
    const answers = await select(statements);
    count = answers.flat().length;
    return answers;
  });
  await log.read();
  for (const [statements, expected] of WRITES) {
    count = 0;
    log.noteWrites(statements);
    await database.transaction(statements);
    expect(await log.read()).toEqual(await new KeptLog(select).read());
    expect(count).toBe(expected);
  }
});
