import { groupBy, keyBy, map, uniq } from 'lodash-es';
import { app } from '../../../framework/app';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { isLinkRow, isMark, type LogRow } from '../../../offline/sql/log-row';

/** A record as the user has left it. */
export interface OwnVersion {
  record: TarvoBean;
  isDeleted: boolean;
}

/** Reads the records of some modules whose changes wait on the device. The server's answers lack these changes. */
export async function readUnsent(modules: string[]): Promise<OwnVersion[]> {
  // The storage reports its own errors.
  const rows = (await app.offline?.layers?.storage.log.list().catch(() => [])) ?? [];
  const changed = rows.filter((row) => modules.includes(row._tx_bean_module) && isChange(row));
  const versions = Object.entries(groupBy(changed, '_tx_bean_module')).map(([module, ofModule]) =>
    readVersions(module, uniq(map(ofModule, '_tx_bean_id'))),
  );
  return (await Promise.all(versions)).flat();
}

/** Reads the record that the server has just accepted a change of. */
export async function readSent(row: LogRow): Promise<OwnVersion | undefined> {
  const versions = isChange(row) ? await readVersions(row._tx_bean_module, [row._tx_bean_id]) : [];
  return versions[0];
}

/** Whether it changes the record itself. */
const isChange = (row: LogRow) => !isLinkRow(row) && !isMark(row);

async function readVersions(module: string, ids: string[]): Promise<OwnVersion[]> {
  const stored = await app.offline?.layers?.storage.records
    .readRecordsByIds(module, ids)
    .catch(() => undefined);
  if (!stored) return [];
  const copies = keyBy(stored, 'id');
  return ids.map((id) => ({
    record: app.data.createBean(module, copies[id] ?? { id }),
    isDeleted: !copies[id] || Boolean(copies[id]._deleted),
  }));
}
