import { pick } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import type { Attributes } from '../../framework/records/model';
import { findConflicts, withCompanions } from '../../framework/records/record-versions';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Saves values of a record without a form. If somebody else has changed other values meanwhile, both changes are kept.
 * Returns false if they have changed the same ones: the record then has theirs. Errors are reported to the user.
 */
export async function saveQuietly(
  record: TarvoBean,
  values: Attributes,
  options?: SaveOptions<TarvoBean>,
): Promise<boolean> {
  const seen = { ...record.attributes };
  record.set(values);
  try {
    await record.saveAsync(null, { ...options, fields: Object.keys(values), handlesConflicts: true });
    return true;
  } catch (error) {
    const server = error instanceof HttpError ? error.newerRecord : undefined;
    record.set({ ...pick(seen, Object.keys(values)), ...server }, { method: 'read' });
    if (!server) throw error;
    const typeOf = (name: string) => record.getFieldDefinition(name)?.type;
    const isNews = server.date_modified !== seen.date_modified;
    const amounts = record.getAmountFields().map(({ name }) => name);
    const known = pick(values, Object.keys(seen));
    const own = pick({ ...seen, ...known }, withCompanions(Object.keys(known), amounts));
    if (!isNews || findConflicts({ own, server, seen: [seen] }, typeOf).length) return false;
    return saveQuietly(record, values, options);
  }
}
