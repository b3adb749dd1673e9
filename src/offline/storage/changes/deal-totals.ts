import { groupBy, map } from 'lodash-es';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import type { RecordReference } from '../../sql/log-row';
import type { StorageSession } from '../storage-session';
import { type Age, Deal } from '../values/deal';

/** Makes a change, and adds up the given deals again. `getAge` tells of each whether the server has changed line items, too. */
export async function keepDealTotals<Result>(
  session: StorageSession,
  deals: RecordReference[],
  change: () => Promise<Result>,
  getAge = (_deal: SqlRow): Age => 'same',
): Promise<Result> {
  const formers = await findDeals(session, deals);
  const result = await change();
  for (const [id, deal] of await findDeals(session, deals)) {
    const row = deal.show(getAge(deal.row), formers.get(id));
    await session.write(deal.table.write(row, deal.row));
  }
  return result;
}

async function findDeals(session: StorageSession, references: RecordReference[]): Promise<Map<string, Deal>> {
  const deals = new Map<string, Deal>();
  for (const [module, some] of Object.entries(groupBy(references, 'module'))) {
    const rows = (await session.read(session.table(module).select(map(some, 'id')))).flat();
    for (const deal of await Deal.find(session, session.table(module), rows))
      deals.set(readText(deal.row, 'id'), deal);
  }
  return deals;
}
