import type { QueryParams, RequestMethod } from '../api/record-requests';
import { app } from '../app';
import { callListeners } from '../call-listeners';
import { Emitter } from '../emitter';
import type { ModuleMetadata } from '../metadata/metadata-types';
import { capitalize } from '../utils/text';
import type { Bean } from './bean';
import { BeanCollection, type BeanSource, type CollectionOptions } from './bean-collection';
import { MixedBeanCollection, type MixedCollectionOptions } from './mixed-bean-collection';
import type { Attributes, SetOptions } from './model';
import * as links from './relations/module-links';
import { adaptOptions } from './sync/adapt-options';
import { type AsyncRequest, syncAsync } from './sync/async-request';
import { chooseRequest } from './sync/choose-request';
import { noteSync } from './sync/note-sync';
import { type SyncTarget, toParameters } from './sync/query-parameters';
import { RunningReads } from './sync/running-reads';
import * as callbacks from './sync/sync-callbacks';
import { announceSync, SYNC_EVENTS } from './sync/sync-events';
import type { SyncOptions, SyncResult } from './sync-options';
import { type BeanClass, TarvoBean } from './tarvo-bean';
import { completeValue } from './unset-values';

declare module '../app' {
  interface Services {
    data: DataManager;
    // The classes, exposed for extensions. The app's own code imports them.
    Bean: typeof Bean;
    TarvoBean: typeof TarvoBean;
    BeanCollection: typeof BeanCollection;
    MixedBeanCollection: typeof MixedBeanCollection;
  }
}

type CollectionClass = typeof BeanCollection;

/** Creates records and collections with the class of their module, and sends one request per load or save. */
export class DataManager extends Emitter {
  // Offline mode replaces these classes while it's on, and declares the modules again.
  beanModel: BeanClass = TarvoBean;
  beanCollection: CollectionClass = BeanCollection;
  mixedBeanCollection: typeof MixedBeanCollection = MixedBeanCollection;

  /** Names of the views whose fields can be requested from the server. */
  readonly dataView = { LIST: 'list', DETAIL: 'detail', EDIT: 'edit', RECORD: 'record' } as const;

  /** All loads that are in progress. */
  readonly runningReads = new RunningReads();

  readonly #models = new Map<string, BeanClass>();
  readonly #collections = new Map<string, CollectionClass>();

  getRelatedModule = links.getRelatedModule;
  canHaveMany = links.canHaveMany;
  getOppositeLink = links.getOppositeLink;
  getRelateFields = links.getRelateFields;
  getRelationFields = links.getRelationFields;
  getRelationshipFields = links.getRelationshipFields;
  getRelatedNameField = links.getRelatedNameField;

  /** Forwards the events of all loads and saves to the app's event hub. */
  init(): void {
    for (const name of SYNC_EVENTS) app.events.register(name, this);
  }

  /** A listener that fails doesn't keep records from being loaded or saved. */
  override trigger(name: string, ...args: unknown[]): this {
    callListeners(this, app.events, name, args);
    return this;
  }

  // Classes

  /**
   * Declares the classes of the given modules, or updates the field definitions of existing ones. By default, declares
   * all modules in the metadata, where their records look up the fields.
   */
  declareModels(modules?: Record<string, ModuleMetadata>): void {
    for (const module of Object.keys(modules ?? app.metadata.getModules())) {
      if (this.#models.has(module)) this.mergeModel(module, modules?.[module]);
      else this.declareModel(module, modules?.[module]);
    }
  }

  /** Without a module, declares the base classes of a platform. */
  declareModel(
    module?: string,
    meta?: ModuleMetadata,
    platform?: string,
    modelMembers?: object,
    collectionMembers?: object,
  ): void {
    this.declareModelClass(module, meta, platform, modelMembers);
    this.declareCollectionClass(module, platform, collectionMembers);
  }

  declareModelClass(module?: string, meta?: ModuleMetadata, platform?: string, members?: object): void {
    const common = getCommonName(platform, 'Model');
    const name = module ?? common;
    this.#models.delete(name);
    const Base = this.#models.get(common) ?? this.#models.get('BaseModel') ?? this.beanModel;
    const ModuleBean = class extends Base {};
    Object.assign(ModuleBean.prototype, members, { module: name, moduleFields: meta?.fields });
    this.#models.set(name, ModuleBean);
  }

  /** The record class must already exist, because the collection creates its records with it. */
  declareCollectionClass(module?: string, platform?: string, members?: object): void {
    const common = getCommonName(platform, 'Collection');
    const model = this.#models.get(module ?? getCommonName(platform, 'Model'));
    if (!model) return;
    const name = module ?? common;
    this.#collections.delete(name);
    const Base =
      this.#collections.get(common) ?? this.#collections.get('BaseCollection') ?? this.beanCollection;
    const ModuleCollection = class extends Base {};
    Object.assign(ModuleCollection.prototype, members, { model, module });
    this.#collections.set(name, ModuleCollection);
  }

  /** Updates the field definitions of a module's record class. */
  mergeModel(module: string, meta?: ModuleMetadata): void {
    const ModuleBean = this.#models.get(module);
    if (ModuleBean) ModuleBean.prototype.moduleFields = meta?.fields;
  }

  /** Removes the classes of one module, or of all modules. */
  reset(module?: string): void {
    this.resetModel(module);
    this.resetCollection(module);
  }

  resetModel(module?: string): void {
    if (module) this.#models.delete(module);
    else this.#models.clear();
  }

  resetCollection(module?: string): void {
    if (module) this.#collections.delete(module);
    else this.#collections.clear();
  }

  getBeanClass(module = ''): BeanClass {
    return this.#models.get(module) ?? this.beanModel;
  }

  // Records and collections

  createBean(module?: string, attributes?: Attributes | null, options?: SetOptions): TarvoBean {
    const record = new (this.getBeanClass(module))(attributes, options);
    // Screens such as "Search" use a module name that the server doesn't have.
    if (module) record.module ??= module;
    return record;
  }

  createBeanCollection(
    module = '',
    records?: BeanSource[] | null,
    options?: CollectionOptions,
  ): BeanCollection {
    const collection = new (this.#collections.get(module) ?? this.beanCollection)(records, options);
    if (module) collection.module ??= module;
    return collection;
  }

  createMixedBeanCollection(
    records?: BeanSource[] | null,
    options?: MixedCollectionOptions,
  ): MixedBeanCollection {
    return new this.mixedBeanCollection(records, options);
  }

  /** Links a record to the parent: a new one, one with the given id, or the given record. */
  createRelatedBean(
    parent: Bean,
    record: TarvoBean | string | null,
    link: string,
    attributes?: Attributes,
  ): TarvoBean {
    const related =
      record instanceof TarvoBean
        ? record.set(attributes)
        : this.createBean(links.getRelatedModule(parent.module, link) || undefined, {
            ...attributes,
            ...(record && { id: record }),
          });
    related.link = { name: link, bean: parent, isNew: true };
    return related.setOption('relate', true);
  }

  /** The records at the other end of a link. The parent keeps a reference to the collection. */
  createRelatedCollection(parent: Bean, link: string, records?: BeanSource[] | null): BeanCollection {
    const module = links.getRelatedModule(parent.module, link) || undefined;
    const collection = this.createBeanCollection(module, records, { link: { name: link, bean: parent } });
    parent._setRelatedCollection(link, collection);
    return collection.setOption('relate', true);
  }

  // Requests

  /** Sends any request, with the same alerts as a load or save. */
  syncAsync(request: AsyncRequest): Promise<unknown> {
    return syncAsync(request);
  }

  /**
   * Loads, saves or deletes. Every `fetch`, `save` and `destroy` ends up here. Adds the method to the options, so that
   * listeners can tell the server's changes from the user's.
   */
  sync(method: RequestMethod, target: SyncTarget, options: SyncOptions = {}): SyncResult {
    app.logger.trace(`data-sync-${options.relate ? 'relate-' : ''}${method}: ${target}`);
    this.parseOptionsForSync(method, target, options);
    noteSync(method, target, options);
    const send = chooseRequest(method, target, options);
    if (!send) {
      options.complete?.();
      return false;
    }
    target.dataFetched = false;
    announceSync('data:sync:start', method, target, options);
    return send(this.getSyncCallbacks(method, target, options));
  }

  /** Completes the options, and returns the query parameters derived from them. */
  parseOptionsForSync(method: RequestMethod, target: SyncTarget, options: SyncOptions): QueryParams {
    adaptOptions(method, target, options);
    options.params = toParameters(method, target, options);
    return options.params;
  }

  getSyncCallbacks = callbacks.createSyncCallbacks;
  getSyncSuccessCallback = callbacks.getSyncSuccessCallback;
  getSyncErrorCallback = callbacks.getSyncErrorCallback;
  getSyncAbortCallback = callbacks.getSyncAbortCallback;
  getSyncCompleteCallback = callbacks.getSyncCompleteCallback;

  /** The values to send for a record: its id, and those of the given fields that the user may change. */
  getEditableFields(record: Bean, fields: string[] = []): Attributes {
    const editable = fields.filter((name) => app.acl.hasAccessToModel('edit', record, name));
    const values = record.toJSON({ fields: ['id', ...editable] });
    for (const name of editable) {
      const field = record.getFieldDefinition(name);
      if (field && name in values) values[name] = completeValue(values[name], field) ?? values[name];
    }
    return values;
  }

  // For extensions

  getModelClasses(): Record<string, BeanClass> {
    return Object.fromEntries(this.#models);
  }

  getCollectionClasses(): Record<string, CollectionClass> {
    return Object.fromEntries(this.#collections);
  }
}

/** Name of the base class for a platform's modules, such as "MobileModel". */
function getCommonName(platform = app.config.platform || 'base', kind: 'Model' | 'Collection'): string {
  return capitalize(platform) + kind;
}
