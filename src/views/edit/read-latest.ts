import { omit } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

/** Reads a version of a form's record without changing the form. */
export async function readVersion(record: TarvoBean, params?: QueryParams): Promise<Attributes> {
  const copy = app.data.createBean(record.module, { id: record.id });
  copy.setOption(omit(record.getOption(), 'viewed'));
  return membersOf(await copy.fetchAsync({ isServerFirst: true, params, message: null, forceAlert: true }));
}

/**
 * Reads the latest version of a form's record. If the device has unsent changes, this is the device's version. Returns
 * undefined if the save has to wait for a connection anyway.
 */
export async function readLatest(record: TarvoBean, params?: QueryParams): Promise<Attributes | undefined> {
  try {
    return await readVersion(record, params);
  } catch (error) {
    if (app.offlineEnabled && error instanceof HttpError && !error.isRefusal) return undefined;
    throw error;
  }
}
