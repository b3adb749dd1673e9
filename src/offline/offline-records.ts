import { isNil, union } from 'lodash-es';
import { isOnline } from '../app/utils/connection';
import { app } from '../framework/app';
import {
  BeanCollection,
  type BeanSource,
  type CollectionOptions,
} from '../framework/records/bean-collection';
import { isSetByServer } from '../framework/records/known-values';
import { getMainAddress } from '../framework/records/main-address';
import { MixedBeanCollection } from '../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER, type SetOptions } from '../framework/records/model';
import type { FetchOptions, SaveOptions, SyncResult } from '../framework/records/sync-options';
import { TarvoBean } from '../framework/records/tarvo-bean';
import type { ServerPage } from './requests/request-wishes';

/** Whether the records of a module are only on the server. */
function isOnServerAlone(module?: string): boolean {
  if (!module || app.config.offline.customOfflineModules.includes(module)) return false;
  return !app.offline?.isModuleOfflineEnabled(module);
}

/** A record while offline mode is on. */
export class OfflineBean extends TarvoBean {
  override preinitialize(attributes?: Attributes | null, options?: SetOptions): void {
    super.preinitialize(attributes, options);
    if (isOnServerAlone(this.module)) this.offlineReadDisabled = true;
  }

  /**
   * The device searches by the main address. The server works it out from the list of addresses, but the device can't.
   */
  override save(attributes?: Attributes | null, options: SaveOptions<this> = {}): SyncResult {
    if (!options.fields?.includes('email')) return super.save(attributes, options);
    const [field] = this.fieldsOfType('email');
    const values = { ...this.attributes, ...attributes };
    this.set('email1', getMainAddress(field && values[field.name]), { silent: true });
    return super.save(attributes, { ...options, fields: union(options.fields, ['email1']) });
  }

  /**
   * Lists from the device have 0 and 1 for flags. A form can take them over from a chosen record, but the server expects
   * true and false.
   */
  override toJSON(options?: { fields?: string[] }): Attributes {
    const values = super.toJSON(options);
    for (const { name } of this.fieldsOfType('bool')) {
      if (typeof values[name] === 'number') values[name] = Boolean(values[name]);
    }
    return values;
  }

  /** Without the server, keep the values that the device has calculated. It knows itself which ones it can't calculate. */
  override _filterOutCalculatedFields(names: string[]): string[] {
    if (isOnline()) return super._filterOutCalculatedFields(names);
    return names.filter((name) => !isNil(this.get(name)) || !isSetByServer(this, name));
  }
}

/** A list while offline mode is on. */
export class OfflineBeanCollection extends BeanCollection {
  override preinitialize(records?: BeanSource[] | null, options?: CollectionOptions): void {
    super.preinitialize(records, options);
    if (isOnServerAlone(this.module)) this.offlineReadDisabled = true;
  }

  override fetch(options?: FetchOptions<this>): SyncResult {
    return super.fetch(adaptLoad(this, options));
  }

  /** If the list gets the same records in the same order, only the records that differ are drawn again. */
  override reset(records?: BeanSource | BeanSource[] | null, options?: SetOptions): TarvoBean | TarvoBean[] {
    const found = [records ?? []].flat();
    const isSame = found.length === this.length && found.every(({ id }, index) => id === this.at(index)?.id);
    if (!options?.isReadAgain || !isSame) return super.reset(records, options);
    return this.set(found, { ...options, add: false, merge: true, remove: false }) ?? [];
  }
}

/** A list of several modules while offline mode is on. */
export class OfflineMixedBeanCollection extends MixedBeanCollection {
  override fetch(options?: FetchOptions<this>): SyncResult {
    return super.fetch(adaptLoad(this, options));
  }
}

/** Tells the device which records are on show, and adds those that the server finds to those found on the device. */
function adaptLoad<List extends BeanCollection>(
  list: List,
  options: FetchOptions<List> = {},
): FetchOptions<List> {
  const { query = list.query, update, overlap = false, params } = options;
  const shown = update && { ids: list.map(({ id }) => String(id)), overlap };
  const serverSyncSuccess = query && ((page: ServerPage) => addServerPage(list, page));
  return {
    ...options,
    params: { ...params, ...(shown && { shown }), ...(serverSyncSuccess && { serverSyncSuccess }) },
  };
}

function addServerPage(list: BeanCollection, { records = [], next_offset = -1 }: ServerPage): void {
  list.add(records, { merge: true, ...FROM_SERVER });
  list.offset = next_offset === -1 ? list.length : next_offset;
  list.next_offset = next_offset;
}
