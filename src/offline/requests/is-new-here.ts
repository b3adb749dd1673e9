import type { OfflineStorage } from '../storage/offline-storage';

/** Whether the server doesn't have the record yet. It gives each one a date. */
export async function isNewHere(
  { log, records }: Pick<OfflineStorage, 'log' | 'records'>,
  { module, id }: { module: string; id: string },
): Promise<boolean> {
  if (!(await log.findUnsent([id])).has(id)) return false;
  const record = await records.read(module, id);
  return record !== undefined && !record.date_modified;
}
