import { omit } from 'lodash-es';
import { isWhole } from '../../../framework/records/known-values';
import { isSameVersion } from '../../../framework/records/record-versions';
import { isAbout, WaitingChanges } from '../log/waiting-changes';
import type { ServerAnswer } from '../offline-storage';
import type { StorageSession } from '../storage-session';
import { LogUpdate } from './log-update';
import { takeCopy } from './resolve-change';

/**
 * Takes over whole records although changes of them wait, if the device has them only in part, or the server has refused a
 * change: these go on from the server's version. Filling in only what is missing would mix two versions, such as an amount and
 * its currency. Returns whether there was anything new.
 */
export async function completeCopies(session: StorageSession, answer: ServerAnswer): Promise<boolean> {
  const ids = answer.isWhole ? answer.records.map(({ id }) => String(id)) : [];
  const waiting = await WaitingChanges.of(session, ids);
  const changed = answer.records.filter(({ id }) => waiting.hasChanged(String(id)));
  let isCompleted = false;
  for (const { _module, ...record } of changed) {
    const id = String(record.id);
    const module = String(_module ?? answer.module);
    const update = await LogUpdate.of(session, ...waiting.rows.filter((row) => isAbout(row, id)));
    const { stored } = await update.findStored(module, id);
    if (!stored) continue;
    const isOutdated = waiting.hasFailed(id) && !isSameVersion(stored, record);
    if (isWhole(stored) && !isOutdated) continue;
    const newer = session.listFieldsChangedSince(id, answer.askedAt);
    await takeCopy(update, module, id, omit(record, [...newer]), { isWhole: true });
    isCompleted ||= update.hasNews;
    await update.carryOut();
  }
  return isCompleted;
}
