import { chunk, difference, intersection, partition } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { isUnclear } from '../../offline/requests/failures';
import { SESSION_ENDED } from './read-records';

export interface DeletionResult {
  deleted: TarvoBean[];
  /** Records that the server refused to delete, and those that were left when an error ended the deletion. */
  kept: TarvoBean[];
  /** Records that the server may have deleted. It could no longer be asked. */
  unclear: TarvoBean[];
  /** Protected records, and records that the user may not delete. They were never sent. */
  leftOut: TarvoBean[];
  /** What ended the deletion early. */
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
  const [allowed, leftOut] = partition(records, (record) => record.hasDeleteAccess());
  const deleted: TarvoBean[] = [];
  const report = (error?: HttpError, unclear: TarvoBean[] = []) => ({
    deleted,
    kept: difference(allowed, deleted, unclear),
    unclear,
    leftOut,
    error,
  });
  let count = 0;
  let retries = RETRIES;
  for (const part of chunk(records, app.config.massUpdate.chunkSize)) {
    count += part.length;
    onProgress(count);
    const due = intersection(part, allowed);
    let hasArrived = false;
    while (due.length) {
      const kept = await deletePart(due, module).catch(toHttpError);
      if (!(kept instanceof HttpError)) {
        deleted.push(...difference(due, kept));
        break;
      }
      hasArrived ||= isUnclear(kept);
      if (!retries || kept.code === SESSION_ENDED) {
        // Some may be gone although no answer said so.
        const found = await findKept(due, module).catch(() => undefined);
        if (!found && hasArrived) return report(kept, due);
        deleted.push(...difference(due, found ?? due));
        return report(kept);
      }
      retries -= 1;
    }
  }
  return report();
}

/** Returns the records that still exist. */
async function deletePart(records: TarvoBean[], module: string): Promise<TarvoBean[]> {
  const url = app.api.buildURL(module, 'MassUpdate');
  const ids = records.map(({ id }) => id);
  const answer = await app.api.callAsync('delete', url, { massupdate_params: { uid: ids } });
  // The count of the server includes records that an earlier request deleted, if its response was lost.
  return membersOf(answer).failed ? findKept(records, module) : [];
}

async function findKept(records: TarvoBean[], module: string): Promise<TarvoBean[]> {
  const filter = [{ id: { $in: records.map(({ id }) => id) } }];
  const url = app.api.buildURL(module, '', null, { fields: 'id', filter, max_num: records.length });
  const found = recordsOf(await app.api.callAsync('read', url));
  return records.filter(({ id }) => found.some((record) => record.id === id));
}

/** Anything else is a bug in the app. */
function toHttpError(error: unknown): HttpError {
  if (error instanceof HttpError) return error;
  throw error;
}
