import { chunk, difference, partition } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { readRecords, SESSION_ENDED } from './read-records';

export interface DeletionResult {
  deleted: TarvoBean[];
  /** Records that the server refused to delete. */
  kept: TarvoBean[];
  /** Protected records, and records that the user may not delete. They were never sent. */
  leftOut: TarvoBean[];
  /** Why the remaining records were skipped. */
  error?: HttpError;
}

/** Total number of failed requests to retry before giving up. */
const RETRIES = 3;

/** Deletes records of a module, several per request. Reports the progress before each request. */
export async function deleteRecords(
  records: TarvoBean[],
  module: string,
  onProgress: (count: number) => void,
): Promise<DeletionResult> {
  const result: DeletionResult = { deleted: [], kept: [], leftOut: [] };
  let count = 0;
  let retries = RETRIES;
  for (const part of chunk(records, app.config.massUpdate.chunkSize)) {
    count += part.length;
    onProgress(count);
    const [allowed, others] = partition(part, (record) => record.hasDeleteAccess());
    result.leftOut.push(...others);
    while (allowed.length) {
      const kept = await deletePart(allowed, module).catch(toHttpError);
      if (!(kept instanceof HttpError)) {
        result.kept.push(...kept);
        result.deleted.push(...difference(allowed, kept));
        break;
      }
      if (!retries || kept.code === SESSION_ENDED) return { ...result, error: kept };
      retries -= 1;
    }
  }
  return result;
}

/** Returns the records that still exist. */
async function deletePart(records: TarvoBean[], module: string): Promise<TarvoBean[]> {
  const url = app.api.buildURL(module, 'MassUpdate');
  const ids = records.map(({ id }) => id);
  const answer = await app.api.callAsync('delete', url, { massupdate_params: { uid: ids } });
  if (!membersOf(answer).failed) return [];
  // The count of the server includes records that an earlier request deleted, if its response was lost.
  const found = await readRecords(app.data.createBeanCollection(module, records), ['id']);
  return records.filter(({ id }) => found.some((record) => record.id === id));
}

/** Anything else is a bug in the app. */
function toHttpError(error: unknown): HttpError {
  if (error instanceof HttpError) return error;
  throw error;
}
