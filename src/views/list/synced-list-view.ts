import { isModelSynchronized } from '../../app/utils/records';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { SyncOptions, SyncSettings } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { SyncView } from '../../ui/sync-view';

/** Tells other views what has happened to the records of a list, and takes over what has happened there. */
export abstract class SyncedListView extends SyncView {
  declare collection: BeanCollection;

  bindCollectionEvents(): void {
    this.listenTo(this.collection, 'sync', this.onDataSyncSuccess);
    this.listenTo(this.collection, 'destroy', this.#onRecordDeleted);
  }

  unbindCollectionEvents(): void {
    this.stopListening(this.collection);
  }

  /** The collection also tells what has happened to its single records. */
  onDataSyncSuccess(target: unknown, _answer: unknown, options: SyncOptions = {}): void {
    if (target instanceof TarvoBean) this.publishSyncData(target.toJSON(), undefined, options);
  }

  /** A record that was only unlinked still stands in other lists. */
  #onRecordDeleted(record: TarvoBean, _collection: unknown, options: SyncSettings = {}): void {
    if (!options.relate) this.publishSyncData(record.toJSON(), undefined, { method: 'delete' });
  }

  getAllSyncableCollections(): BeanCollection[] {
    return [this.collection];
  }

  override receiveSyncData(data: Attributes, error?: HttpError, options?: SyncOptions): void {
    if (!data.id) return;
    for (const collection of this.getAllSyncableCollections()) {
      this.processCollection(collection, data, error, options);
    }
  }

  /** Brings a record of the list up to date, or takes it out when it is gone or no longer for this user. */
  processCollection(
    collection: BeanCollection,
    data: Attributes,
    error?: HttpError,
    { method }: SyncOptions = {},
  ): void {
    const record = collection.get(data.id);
    if (!record) return;
    if (error ? error.status === 404 : method === 'delete') {
      collection.removeOutdated(record);
    } else if (!error && !isModelSynchronized(record, data)) {
      record.set(data);
      if (!app.acl.hasAccessToModel('list', record)) collection.removeOutdated(record);
    }
  }
}
