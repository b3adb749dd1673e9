import { pick, union } from 'lodash-es';
import { enterValues } from '../../fields/currency/choose-currency';
import { HttpError } from '../../framework/api/http-error';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import { findConflicts, withCompanions } from '../../framework/records/record-versions';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Saves values of a record without a form, whatever it had there before. If somebody else has changed other values meanwhile,
 * both changes are kept. Returns the version that the save has changed, or nothing if they have changed the same ones: the
 * record then has theirs. Errors are reported to the user.
 */
export async function saveQuietly(
  record: TarvoBean,
  values: Attributes,
  options?: SaveOptions<TarvoBean>,
): Promise<Attributes | undefined> {
  const seen = { ...record.attributes };
  const amounts = record.getAmountFields().map(({ name }) => name);
  enterValues(record, values);
  // Another currency has converted the amounts.
  const converted = amounts.filter((name) => record.get(name) !== seen[name]);
  const fields = union(Object.keys(values), converted);
  try {
    const apiOptions = { ...options?.apiOptions, isFixed: true };
    await record.saveAsync(null, {
      ...options,
      apiOptions,
      fields,
      modelBackup: seen,
      handlesConflicts: true,
    });
    return seen;
  } catch (error) {
    const server = error instanceof HttpError ? error.newerRecord : undefined;
    record.set({ ...pick(seen, fields), ...server }, FROM_SERVER);
    if (!server) throw error;
    const typeOf = (name: string) => record.getFieldDefinition(name)?.type;
    const isNews = server.date_modified !== seen.date_modified;
    const known = pick(values, Object.keys(seen));
    const own = pick({ ...seen, ...known }, withCompanions(Object.keys(known), amounts));
    if (!isNews || findConflicts({ own, server, seen: [seen] }, typeOf).length) return undefined;
    return saveQuietly(record, values, options);
  }
}
