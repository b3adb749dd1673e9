import { groupBy, map, uniq } from 'lodash-es';
import { app } from '../../../framework/app';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { isLinkRow, isMark, type LogRow } from '../../../offline/sql/log-row';

/** A record as the device has it, with the user's changes. */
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

/** Whether it changes the record itself. */
const isChange = (row: LogRow) => !isLinkRow(row) && !isMark(row);

/** Skips records that the device doesn't have. */
export async function readVersions(module: string, ids: string[]): Promise<OwnVersion[]> {
  const stored = await app.offline?.layers?.storage.records.readRecordsByIds(module, ids).catch(() => []);
  return (stored ?? []).map((values) => ({
    record: app.data.createBean(module, values),
    isDeleted: Boolean(values._deleted),
  }));
}
