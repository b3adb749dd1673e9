import { isEqual, omit } from 'lodash-es';
import { HttpError } from '../api/http-error';
import { app } from '../app';
import { generateUUID } from '../utils';
import { FROM_SERVER } from './model';
import type { SaveOptions } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

export type SaveOnceOptions = SaveOptions<TarvoBean> & { fields: string[] };

/**
 * Saves a new record that has no form of its own, such as a comment or a filter. The record gets its id before the
 * first attempt, so the server creates it only once, even if the request is repeated. `create` can send it in another
 * way, for example in the request for its parent record, with the option `handlesConflicts`.
 */
export async function saveOnce(
  record: TarvoBean,
  options: SaveOnceOptions,
  create: () => Promise<unknown> = () =>
    record.saveAsync(null, { ...options, newId: record.newId, handlesConflicts: true }),
): Promise<void> {
  record.newId ??= generateUUID();
  try {
    await create();
  } catch (error) {
    const stored = error instanceof HttpError ? error.newerRecord : undefined;
    if (!stored || stored.id !== record.newId) {
      // All other failures have already been reported.
      if (error instanceof HttpError && error.isConflict) app.error.handleHttpError(error);
      throw error;
    }
    // The record was created earlier, but the answer was lost. The user may have changed the text since then. The records
    // in its lists were created with it.
    const changed = options.fields.filter(
      (name) => record.has(name) && !record.getRecords(name) && !isEqual(record.get(name), stored[name]),
    );
    record.set(omit(stored, changed), FROM_SERVER);
    if (record.link) record.link.isNew = false;
    if (changed.length) await record.saveAsync(null, { ...options, fields: changed });
  }
}
