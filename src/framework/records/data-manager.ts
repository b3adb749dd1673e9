import { isEmpty, mapValues, pickBy } from 'lodash-es';
import type { QueryParams, RequestMethod } from '../api/record-requests';
import { app } from '../app';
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
import { createSyncCallbacks } from './sync/sync-callbacks';
import { announceSync, SYNC_EVENTS } from './sync/sync-events';
import type { SyncCallbacks, SyncOptions, SyncResult } from './sync-options';
import { type BeanClass, TarvoBean } from './tarvo-bean';

declare module '../app' {
  interface Services {
    data: DataManager;
    // The classes as extensions reach them. The app's own code imports them.
    Bean: typeof Bean;
    TarvoBean: typeof TarvoBean;
    BeanCollection: typeof BeanCollection;
    MixedBeanCollection: typeof MixedBeanCollection;
  }
}

type CollectionClass = typeof BeanCollection;

/**
 * Makes records and collections of their module's own class, and turns each load and save into one request.
 */
export class DataManager extends Emitter {
  // Offline mode puts its own classes here while it is on, and declares the modules again.
  beanModel: BeanClass = TarvoBean;
  beanCollection: CollectionClass = BeanCollection;
  mixedBeanCollection: typeof MixedBeanCollection = MixedBeanCollection;

  /** Names of the views whose fields the server can be asked for. */
  readonly dataView = { LIST: 'list', DETAIL: 'detail', EDIT: 'edit', RECORD: 'record' } as const;

  /** Every load that is on its way. */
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

  /** Lets the whole app hear of every load and save. */
  init(): void {
    for (const name of SYNC_EVENTS) app.events.register(name, this);
  }

  // Classes

  /** Gives every module of the metadata its classes, or the present ones its new field definitions. */
  declareModels(modules: Record<string, ModuleMetadata> = app.metadata.getModules()): void {
    for (const [module, meta] of Object.entries(modules)) {
      if (this.#models.has(module)) this.mergeModel(module, meta);
      else this.declareModel(module, meta);
    }
  }

  /** Without a module it declares the classes on which those of a platform stand. */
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
    Object.assign(ModuleBean.prototype, members, getModuleMembers(name, meta));
    this.#models.set(name, ModuleBean);
  }

  /** The record class must be there: a collection makes its records of it. */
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

  /** Gives a module's record class new field definitions. */
  mergeModel(module: string, meta?: ModuleMetadata): void {
    const ModuleBean = this.#models.get(module);
    if (ModuleBean) Object.assign(ModuleBean.prototype, getModuleMembers(module, meta));
  }

  /** Forgets the classes of one module, or all of them. */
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

  getModelClasses(): Record<string, BeanClass> {
    return Object.fromEntries(this.#models);
  }

  getCollectionClasses(): Record<string, CollectionClass> {
    return Object.fromEntries(this.#collections);
  }

  getBeanClass(module = ''): BeanClass {
    return this.#models.get(module) ?? this.beanModel;
  }

  // Records and collections

  createBean(module?: string, attributes?: Attributes | null, options?: SetOptions): TarvoBean {
    const record = new (this.getBeanClass(module))(attributes, options);
    // Screens such as "Search" go by the name of a module that the server doesn't have.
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

  /** A record to be related to the parent: a new one, one with the given id, or the given one itself. */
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

  /** The records at the other end of a link. The parent keeps the collection. */
  createRelatedCollection(parent: Bean, link: string, records?: BeanSource[] | null): BeanCollection {
    const module = links.getRelatedModule(parent.module, link) || undefined;
    const collection = this.createBeanCollection(module, records, { link: { name: link, bean: parent } });
    parent._setRelatedCollection(link, collection);
    return collection.setOption('relate', true);
  }

  // Requests

  /** Runs any request with the alerts of a load or save. */
  syncAsync(request: AsyncRequest): Promise<unknown> {
    return syncAsync(request);
  }

  /**
   * Loads, saves or deletes: what every `fetch`, `save` and `destroy` comes down to. The method is written
   * into the options, by which listeners tell the server's changes from the user's.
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

  /** Completes the options and gives the members of the query string that follow from them. */
  parseOptionsForSync(method: RequestMethod, target: SyncTarget, options: SyncOptions): QueryParams {
    adaptOptions(method, target, options);
    options.params = toParameters(method, target, options);
    return options.params;
  }

  getSyncCallbacks(method: RequestMethod, target: SyncTarget, options: SyncOptions): SyncCallbacks {
    return createSyncCallbacks(method, target, options);
  }

  /** What is written of a record: its id, and those of the fields that the user may change. */
  getEditableFields(record: Bean, fields: string[] = []): Attributes {
    const editable = fields.filter((name) => app.acl.hasAccessToModel('edit', record, name));
    return record.toJSON({ fields: ['id', ...editable] });
  }
}

/** Name of the class on which those of a platform's modules stand, such as "MobileModel". */
function getCommonName(platform = app.config.platform || 'base', kind: 'Model' | 'Collection'): string {
  return capitalize(platform) + kind;
}

/** What all records of a module have in common. */
function getModuleMembers(module: string, { fields }: ModuleMetadata = {}) {
  const defaults = pickBy(
    mapValues(fields, (field) => field.default),
    (value) => value !== undefined,
  );
  return { module, moduleFields: fields, _defaults: isEmpty(defaults) ? undefined : defaults };
}
