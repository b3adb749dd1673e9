import { groupBy, map } from 'lodash-es';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import type { RecordReference } from '../../sql/log-row';
import type { StorageSession } from '../storage-session';
import { Deal } from '../values/deal';

/** Whether the server's totals of a deal are from before it has changed line items, or from after that. */
export type Age = 'outdated' | 'current' | 'unknown';

/** Makes a change, and adds up the given deals again. The server may have changed line items, too. */
export async function keepDealTotals<Result>(
  session: StorageSession,
  deals: RecordReference[],
  change: () => Promise<Result>,
  getAge = (_deal: SqlRow): Age => 'current',
): Promise<Result> {
  const formers = await findDeals(session, deals);
  const result = await change();
  for (const [id, deal] of await findDeals(session, deals)) {
    const former = { outdated: formers.get(id), current: undefined, unknown: null }[getAge(deal.row)];
    await session.write(deal.table.write(deal.show(former), deal.row));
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
