import { chunk, partition } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

export interface DeletionResult {
  /** Records whose deletion the server has answered; `failedCount` of them are still there. */
  sent: TarvoBean[];
  failedCount: number;
  /** Records that the user may not delete, or that are protected: they were never sent. */
  leftOut: TarvoBean[];
  /** Why the rest was given up. */
  error?: HttpError;
}

/** Requests that may fail in all before the rest is given up. */
const RETRIES = 3;

/** Deletes records of a module, some with each request. Tells before each how many it comes to. */
export async function deleteRecords(
  records: TarvoBean[],
  module: string,
  onProgress: (count: number) => void,
): Promise<DeletionResult> {
  const result: DeletionResult = { sent: [], failedCount: 0, leftOut: [] };
  let count = 0;
  let retries = RETRIES;
  for (const part of chunk(records, app.config.massUpdate.chunkSize)) {
    count += part.length;
    onProgress(count);
    const [allowed, others] = partition(part, (record) => record.hasDeleteAccess());
    result.leftOut.push(...others);
    while (allowed.length) {
      const answer = await send(allowed, module).catch(toHttpError);
      if (!(answer instanceof HttpError)) {
        result.sent.push(...allowed);
        result.failedCount += Number(membersOf(answer).failed) || 0;
        break;
      }
      if (!retries) return { ...result, error: answer };
      retries -= 1;
    }
  }
  return result;
}

function send(records: TarvoBean[], module: string): Promise<unknown> {
  const url = app.api.buildURL(module, 'MassUpdate');
  return app.api.callAsync('delete', url, { massupdate_params: { uid: records.map(({ id }) => id) } });
}

/** Anything else is a mistake of the app. */
function toHttpError(error: unknown): HttpError {
  if (error instanceof HttpError) return error;
  throw error;
}
