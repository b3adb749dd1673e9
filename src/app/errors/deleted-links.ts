import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';
import { tellOfLostLink } from './lost-record-alert';

/** Returns whether a record can't be read because the server no longer has it. Passes on other errors. */
export async function isDeleted(reading: Promise<unknown>): Promise<boolean> {
  try {
    await reading;
    return false;
  } catch (error) {
    if (error instanceof HttpError && error.isGone) return true;
    throw error;
  }
}

/**
 * The server can't find something that a request refers to, and doesn't say what. Returns those of the linked records
 * that somebody else has deleted, and tells the user about them instead of the failed request.
 */
export async function takeDeletedLinks<Linked extends Bean>(
  records: Linked[],
  tell: (record: Bean) => void = tellOfLostLink,
): Promise<Linked[]> {
  const checks = records.map(({ module, id }) => {
    const url = app.api.buildURL(module, 'read', { id }, { fields: 'id' });
    // Without an answer, the message about the failed request stays.
    return isDeleted(app.api.callAsync('read', url)).catch(() => false);
  });
  const results = await Promise.all(checks);
  const deleted = records.filter((_record, index) => results[index]);
  if (deleted.length) app.alert.dismiss('not_found_error');
  for (const record of deleted) {
    const { module, id = '' } = record;
    app.navigation.manager.forbidStep({ modelId: id });
    // Pickers no longer offer it. The storage reports its own errors.
    await app.offline?.storage?.copies.remove(module, [id]).catch(() => {});
    tell(record);
  }
  return deleted;
}
