import { isEqual, omit } from 'lodash-es';
import { HttpError } from '../api/http-error';
import { app } from '../app';
import { generateUUID } from '../utils';
import type { SaveOptions } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

const CONFLICT = 409;

type SaveOnceOptions = SaveOptions<TarvoBean> & { fields: string[] };

/**
 * Saves a new record that has no form of its own, such as a comment or a filter. It gets its id before the first attempt
 * and keeps it, so the server stores it once, however often the user or the browser sends it. `create` sends it in
 * another way, as inside the request for the record that it belongs to, with the option `handlesConflicts`.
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
      // Of any other failure the user has heard.
      if (error instanceof HttpError && error.status === CONFLICT) app.error.handleHttpError(error);
      throw error;
    }
    // Only the answer to an earlier attempt was lost. The user may have changed the text since.
    const changed = options.fields.filter(
      (name) => record.has(name) && !isEqual(record.get(name), stored[name]),
    );
    record.set(omit(stored, changed), { method: 'read' });
    if (record.link) record.link.isNew = false;
    if (changed.length) await record.saveAsync(null, { ...options, fields: changed });
  }
}
