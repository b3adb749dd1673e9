import { app } from '../../framework/app';
import { OfflineError } from '../storage/offline-error';
import type { OfflineStorage } from '../storage/offline-storage';

/** The storage operations that testers can make fail, with the calls that each one includes. */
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

// Object.keys loses the type of the names.
export const STORAGE_OPERATIONS = Object.keys(CALLS) as StorageOperation[];

/** Wraps the storage so that the chosen operations fail like a broken statement. */
export function letFail(storage: OfflineStorage, failing: ReadonlySet<StorageOperation>): OfflineStorage {
  const isFailing = (call: string) => [...failing].some((operation) => CALLS[operation].includes(call));
  const { setup, log, marks, progress, files, space, sent } = storage;
  return {
    ...{ setup, log, marks, progress, files, space },
    records: guard(storage.records, isFailing),
    changes: guard(storage.changes, isFailing),
    sent: { ...sent, changes: guard(sent.changes, isFailing) },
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
