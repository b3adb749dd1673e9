import { isNil, omitBy, union } from 'lodash-es';
import { app } from '../app';
import { Bean } from './bean';
import { BeanCollection } from './bean-collection';
import { getLinkNames } from './link-names';
import { type Attributes, Model, type SetOptions } from './model';
import type { SyncSettings } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

declare module '../app' {
  interface Services {
    /** The class, exposed for extensions. */
    Context: typeof Context;
    context: typeof contextFactory;
  }
}

/** Describes the data of a screen or component. Its creator can add other attributes. */
export interface ContextAttributes extends Attributes {
  module?: string;
  modelId?: string;
  /** Whether this is for a new record. */
  create?: boolean;
  /** The link field, if the context is for records related to a parent record. */
  link?: string;
  parentModel?: TarvoBean;
  parentModule?: string;
  parentModelId?: string;
  /** Whether the collection contains records of several modules. */
  mixed?: boolean;
  model?: TarvoBean;
  collection?: BeanCollection;
  /** If false, `loadData` does nothing. */
  fetch?: boolean;
  fields?: string[];
  dataView?: string;
  limit?: number;
  module_list?: string[];
  viewed?: boolean;
  skipFetch?: boolean;
  /** The list from which a record screen was opened. */
  listCollection?: BeanCollection;
  /** The comment log of the record shows all comments. */
  isCommentLogOpen?: boolean;
}

export interface ChildContextOptions extends ContextAttributes {
  forceNew?: boolean;
  cid?: string;
  name?: string;
}

export interface ResetOptions {
  recursive?: boolean;
  resetModel?: boolean;
  resetCollection?: boolean;
}

export interface ContextLoadOptions extends SyncSettings {
  /** Loads the data even if it's already loaded. */
  forceFetch?: boolean;
}

/** The data of a screen or component. Creates its record and collection, and loads them once. */
export class Context extends Model<ContextAttributes> {
  declare parent: Context | null;
  declare children: Context[];
  declare private isLoadCalled: boolean;
  declare private hasFieldContexts: boolean;
  /** The record and collection that this context created and has to dispose. */
  declare private owned: (TarvoBean | BeanCollection)[];

  override preinitialize(): void {
    this.parent = null;
    this.children = [];
    this.isLoadCalled = false;
    this.hasFieldContexts = false;
    this.owned = [];
  }

  override initialize(): void {
    this.id = this.cid;
  }

  /** Creates the record and the collection. With `force`, creates them again. */
  prepare(force = false, prepareRelated = false): this {
    const isMissing = !this.get('model') && !this.get('collection');
    const isRelated = this.has('link');
    if (force || isMissing) {
      const made = isRelated ? this.createRelatedPair() : this.createPair();
      this.owned = [made.model, made.collection];
      this.set(made);
      if (isRelated && !prepareRelated) return this;
    }
    if (force || !this.hasFieldContexts) this.prepareFieldContexts();
    return this;
  }

  /**
   * Loads the record or the collection, once. Returns true if a request was started; the callbacks report its result.
   */
  loadData({ forceFetch, ...options }: ContextLoadOptions = {}): boolean {
    if (!forceFetch && !this.shouldFetch()) return false;
    const target = this.get(this.get('modelId') ? 'model' : 'collection');
    if (!(target instanceof Bean || target instanceof BeanCollection)) {
      const reason = 'model is not Bean, Bean Collection, or it is not defined';
      app.logger.warn(`Skipping fetch because ${reason}, module: ${this.get('module')}`);
      return false;
    }
    const order = app.config.orderByDefaults?.[this.get('module') ?? ''];
    if (order && target instanceof BeanCollection) target.orderBy ??= order;
    target.setOption(this.getFetchOptions());
    this.isLoadCalled = true;
    return !this.get('skipFetch') && target.fetch({ ...options, context: this }) !== false;
  }

  /** Makes the next `loadData` load the data again. */
  resetLoadFlag({ recursive = true, resetModel = true, resetCollection = true }: ResetOptions = {}): void {
    const { model, collection } = this.attributes;
    this.isLoadCalled = false;
    if (resetModel && model) model.dataFetched = false;
    if (resetCollection && collection) collection.dataFetched = false;
    if (recursive) for (const child of this.children) child.resetLoadFlag();
  }

  isDataFetched(): boolean {
    const target = this.get(this.get('modelId') ? 'model' : 'collection');
    return this.isLoadCalled || Boolean(target?.dataFetched);
  }

  isCreate(): boolean {
    return this.get('create') === true;
  }

  /** Finds or creates the child context for a link or module. */
  getChildContext({ forceNew = false, ...attributes }: ChildContextOptions = {}): Context {
    const key = attributes.cid ?? attributes.name ?? attributes.link ?? attributes.module;
    const present = forceNew || !key ? undefined : this.children.find((child) => child.isFor(key));
    const child = present ?? this.addChild(attributes);
    if (attributes.link) {
      const parentModel = this.get('model');
      child.set({ parentModel, parentModule: parentModel?.module });
    } else if (!attributes.module) {
      child.set({ module: this.get('module') });
    }
    this.trigger('context:child:add', child);
    return child;
  }

  /** Allows or prevents loading in this context and its children. */
  setFetch(fetch: boolean, { recursive = true } = {}): void {
    this.set({ fetch });
    if (recursive) for (const child of this.children) child.setFetch(fetch);
  }

  /** Adds fields to load. */
  addFields(names?: string[]): void {
    if (names) this.set({ fields: union(names, this.get('fields')) });
  }

  /** Clears the context and its children, and disposes the record and collection that it created. */
  override clear(options?: SetOptions): this {
    this.get('collection')?.abortFetchRequest();
    for (const child of this.children) child.clear(options);
    this.children = [];
    this.parent = null;
    for (const target of this.owned) {
      target.off();
      target.stopListening();
      target.dispose();
    }
    this.owned = [];
    this.off();
    super.clear(options);
    this.resetLoadFlag();
    return this;
  }

  private isFor(key: string): boolean {
    return [this.cid, this.get('link'), this.get('module')].includes(key);
  }

  private addChild(attributes: ContextAttributes): Context {
    const child = new Context({ fetch: this.get('fetch'), ...attributes });
    child.parent = this;
    this.children.push(child);
    return child;
  }

  private shouldFetch(): boolean {
    return this.get('fetch') !== false && !this.isDataFetched() && !this.isCreate();
  }

  private getFetchOptions(): SyncSettings {
    const { dataView, fields, limit, module_list, viewed } = this.attributes;
    const view = typeof dataView === 'string' ? dataView : undefined;
    return omitBy({ view, fields, limit, module_list, viewed }, isNil);
  }

  private createPair(): ContextAttributes & Pair {
    const { module, modelId, create, mixed } = this.attributes;
    const model = app.data.createBean(module, modelId ? { id: modelId } : null);
    const records = modelId || create ? [model] : [];
    const collection = mixed
      ? app.data.createMixedBeanCollection(records)
      : app.data.createBeanCollection(module, records);
    return { model, collection };
  }

  private createRelatedPair(): ContextAttributes & Pair {
    const { link = '', modelId, create, module, parentModule, parentModelId } = this.attributes;
    const parentModel = this.get('parentModel') ?? app.data.createBean(parentModule, { id: parentModelId });
    const model = app.data.createRelatedBean(parentModel, modelId ?? null, link);
    const collection = app.data.createRelatedCollection(parentModel, link, modelId || create ? [model] : []);
    // The record is saved on its own, not with the parent's link changes.
    collection.resetDelta();
    this.set(
      { module: module ?? model.module, parentModule: parentModule ?? parentModel.module },
      { silent: true },
    );
    return { model, collection, parentModel };
  }

  /** Creates child contexts for the related records in collection-type fields. */
  private prepareFieldContexts(): void {
    this.hasFieldContexts = true;
    const fields = this.get('collection')?.models.flatMap((record) => record.fieldsOfType('collection'));
    for (const link of (fields ?? []).flatMap((field) => getLinkNames(field.links))) {
      this.getChildContext({ link }).prepare();
    }
  }

  // For extensions

  reloadData(options?: ContextLoadOptions & ResetOptions): void {
    this.resetLoadFlag(options);
    this.loadData(options);
    this.trigger('reload', this, options);
  }
}

interface Pair {
  model: TarvoBean;
  collection: BeanCollection;
}

/** Kept for extensions. */
export const contextFactory = {
  getContext(attributes?: ContextAttributes): Context {
    app.logger.warn(
      'The function `app.context.getContext()` is deprecated in 7.10. ' +
        'Please use the `new` keyword to create a context.',
    );
    return new Context(attributes);
  },
};
