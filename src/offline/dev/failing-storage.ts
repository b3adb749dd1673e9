import { app } from '../../framework/app';
import { OfflineError } from '../storage/offline-error';
import type { OfflineStorage } from '../storage/offline-storage';

/** What a tester can have fail on the device, with the calls that it stands for. */
const CALLS = {
  readSimpleOrRelated: ['read', 'readRelated'],
  readManyRecords: ['list'],
  readManyRelatedRecords: ['listRelated'],
  createRecord: ['create'],
  createRelatedRecord: ['createRelated'],
  updateRecord: ['update'],
  updateRelatedRecord: ['updateRelated'],
  softDeleteRecord: ['delete'],
  hardDeleteRecord: ['remove'],
  unlinkRecord: ['unlink'],
};

export type StorageOperation = keyof typeof CALLS;

// Object.keys gives up the names' type.
export const STORAGE_OPERATIONS = Object.keys(CALLS) as StorageOperation[];

/** The same storage, in which the chosen operations fail as a broken statement would. */
export function letFail(storage: OfflineStorage, failing: ReadonlySet<StorageOperation>): OfflineStorage {
  const isFailing = (call: string) => [...failing].some((operation) => CALLS[operation].includes(call));
  const { setup, log, marks, files, space } = storage;
  return {
    ...{ setup, log, marks, files, space },
    records: guard(storage.records, isFailing),
    changes: guard(storage.changes, isFailing),
    copies: guard(storage.copies, isFailing),
    close: () => storage.close(),
  };
}

function guard<Part extends object>(part: Part, isFailing: (call: string) => boolean): Part {
  return new Proxy(part, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name);
      if (typeof member !== 'function') return member;
      return (...values: unknown[]) =>
        isFailing(String(name)) ? fail() : Reflect.apply(member, target, values);
    },
  });
}

async function fail(): Promise<never> {
  const error = new OfflineError(5, 'near "xxxx": syntax error');
  app.events.trigger('offline:failure', error);
  throw error;
}
