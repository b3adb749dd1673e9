import { chunk, pick } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { FetchOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** The code of the error after which only signing in helps. The app tells the user by itself. */
export const SESSION_ENDED = 'invalid_grant';

/** More ids would make the address of a request too long. */
const IDS_PER_REQUEST = 100;

/** Loads a collection from the server without notifying the rest of the app. Fails with the error of the request. */
export async function fetchFromServer(
  collection: BeanCollection,
  options: FetchOptions<BeanCollection>,
): Promise<void> {
  const params = { ...options.params, skipOfflineRead: true, skipOfflineSave: true };
  await collection.fetchAsync({ ...options, message: null, params });
  // Without the database of the device, the server's version is the best there is.
  await enterWaitingChanges(collection).catch(logError);
}

/** The lists on the screen show the user's changes also while they wait for the server, or after it has refused them. */
async function enterWaitingChanges(collection: BeanCollection): Promise<void> {
  const { log, records } = app.offline?.storage ?? {};
  const unsent = await log?.findUnsent(collection.models.flatMap(({ id }) => id ?? []));
  for (const [id, changed] of unsent ?? []) {
    const record = collection.get(id);
    // In the other fields, the phone can have an older version, or none.
    const names = Object.keys(record?.attributes ?? {}).filter((name) => changed.has(name));
    record?.set(pick(await records?.read(collection.module, id), names));
  }
}

/** Loads the same records with other fields, in the same order. Leaves out records that no longer exist. */
export async function readRecords(selected: BeanCollection, fields: string[]): Promise<TarvoBean[]> {
  const found = new Map<string | undefined, TarvoBean>();
  const ids = selected.models.flatMap(({ id }) => id ?? []);
  for (const part of chunk(ids, IDS_PER_REQUEST)) {
    const records = app.data.createBeanCollection(selected.module);
    const filter = [{ id: { $in: part } }];
    await fetchFromServer(records, { fields, filter, view: 'list', limit: part.length });
    for (const record of records) found.set(record.id, record);
  }
  return selected.models.flatMap(({ id }) => found.get(id) ?? []);
}

/** The same, but keeps records that the server doesn't have yet as they are. */
export async function readExisting(selected: BeanCollection, fields: string[]): Promise<TarvoBean[]> {
  const found = new Map((await readRecords(selected, fields)).map((record) => [record.id, record]));
  const missing = selected.models.flatMap(({ id }) => (id && !found.has(id) ? id : []));
  const unsent = missing.length ? await app.offline?.storage?.log.findUnsent(missing) : undefined;
  return selected.models.flatMap(
    (record) => found.get(record.id) ?? (unsent?.has(record.id ?? '') ? record : []),
  );
}

/** Covers the app during work that needs the selection to stay unchanged. */
export async function coverSelection(work: () => Promise<void>): Promise<void> {
  const key = 'multi-select--load';
  app.overlayManager.show(key);
  const messages = app.lang.get('LBL_LOADING');
  app.alert.show(key, { level: 'load', messages, autoClose: false, closeable: false });
  try {
    await work();
  } finally {
    app.overlayManager.hide(key);
    app.alert.dismiss(key);
  }
}
