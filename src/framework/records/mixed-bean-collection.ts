import { groupBy, intersection, omit } from 'lodash-es';
import { app } from '../app';
import type { Bean } from './bean';
import { BeanCollection, type BeanSource, type CollectionOptions } from './bean-collection';
import { Model, type SetOptions } from './model';
import { answerWith } from './sync/answer-with';
import type { FetchOptions, SyncResult, SyncSettings } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

export interface MixedCollectionOptions extends CollectionOptions {
  /** Maps link names to the collections of their records. If a module is given, the collection is created. */
  links?: Record<string, BeanCollection | string>;
  /** The record with the collection-type field that this is the value of. */
  parentBean?: Bean;
  collectionField?: string;
}

/** Adds records and leaves existing ones unchanged. */
const JOIN = { add: true, merge: false, remove: false };

/** Used for loads that can't have any results. */
const answerNothing = answerWith({ records: [], next_offset: -1 });

/**
 * Records of several modules: search results, recently viewed records, or the value of a collection-type field. In a
 * field, it mirrors one collection per link, and these keep track of the unsaved link changes.
 */
export class MixedBeanCollection extends BeanCollection {
  /** The modules of the last load, as passed by the caller. */
  declare module_list?: string[];
  /** Searches all modules in the list, including those that the user can't see. */
  declare isStaticModuleList?: boolean;
  /** Additional results of a search: the number of matches per module, and the matching tags. */
  declare xmod_aggs?: unknown;
  declare tags?: unknown;

  declare _linkedCollections: Map<string, BeanCollection>;
  declare _parentBean?: Bean;
  declare _collectionField?: string;
  declare _updating: boolean;

  override preinitialize(records?: BeanSource[] | null, options?: MixedCollectionOptions): void {
    super.preinitialize(records, options);
    this._linkedCollections = new Map();
    this._updating = false;
  }

  override initialize(records?: BeanSource[] | null, options: MixedCollectionOptions = {}): void {
    const { links, parentBean, collectionField, ...rest } = options;
    if (links && !parentBean) {
      app.logger.error(
        'You cannot instantiate a mixed-bean-collection with linked collections but without a parent bean.',
      );
      return;
    }
    this._parentBean = parentBean;
    this._collectionField = collectionField;
    for (const [link, source] of Object.entries(links ?? {})) {
      this.followLink(link, typeof source === 'string' ? app.data.createBeanCollection(source) : source);
    }
    super.initialize(records, rest);
  }

  override toString(): string {
    return `mcoll:${this.length}`;
  }

  override _prepareModel(source: BeanSource, options?: SetOptions): TarvoBean {
    const module = source instanceof Model ? source.module : source._module;
    this.model = app.data.getBeanClass(typeof module === 'string' ? module : undefined);
    return super._prepareModel(source, options);
  }

  override set(
    records: BeanSource[] | BeanSource,
    options?: SetOptions,
  ): TarvoBean[] | TarvoBean | undefined {
    const result = super.set(records, options);
    this.updateLinks(() => {
      for (const record of [result ?? []].flat()) {
        this._linkedCollections.get(getLinkName(record))?.add(record, options);
      }
    });
    return result;
  }

  override remove(record: TarvoBean | string, options?: SetOptions): TarvoBean | undefined;
  override remove(records: (TarvoBean | string)[], options?: SetOptions): TarvoBean[];
  override remove(
    records: TarvoBean | string | (TarvoBean | string)[],
    options?: SetOptions,
  ): TarvoBean | TarvoBean[] | undefined {
    const result = Array.isArray(records) ? super.remove(records, options) : super.remove(records, options);
    this.updateLinks(() => {
      for (const record of [result ?? []].flat()) {
        for (const link of this.getLinksOf(record)) link.remove(record, options);
      }
    });
    return result;
  }

  override reset(records?: BeanSource | BeanSource[] | null, options?: SetOptions): TarvoBean | TarvoBean[] {
    if (!this._linkedCollections.size) return super.reset(records, options);
    const groups = groupBy([records ?? []].flat(), getLinkName);
    this.updateLinks(() => {
      for (const [name, link] of this._linkedCollections) {
        link.reset(groups[name] ?? [], omit(options, 'silent'));
      }
    });
    if (!options?.silent) this.trigger('reset', this, options);
    return this.models;
  }

  override getDelta(): Record<string, unknown> {
    const changed = [...this._linkedCollections].filter(([, link]) => link.hasDelta());
    return Object.fromEntries(changed.map(([name, link]) => [name, link.getDelta()]));
  }

  override hasDelta(): boolean {
    return [...this._linkedCollections.values()].some((link) => link.hasDelta());
  }

  override resetDelta(): void {
    for (const link of this._linkedCollections.values()) link.resetDelta();
  }

  override linkAll(): void {
    for (const link of this._linkedCollections.values()) link.linkAll();
  }

  /**
   * Searches all modules that the user can see, or only the given ones. For a collection-type field, loads the field's
   * records.
   */
  override fetch(options: FetchOptions<this> = {}): SyncResult {
    const owner = this._parentBean;
    if (owner) {
      const field = { collectionField: this._collectionField, beanId: owner.id, module: owner.module };
      return super.fetch({ ...options, ...field });
    }
    const module_list = this.chooseModules(options);
    const endpoint = module_list.length ? options.endpoint : answerNothing;
    return super.fetch({ ...options, module_list, endpoint });
  }

  /** Loads another page. For a collection-type field, loads the next records of each link. */
  override paginate(options: FetchOptions<this> = {}): SyncResult {
    return super.paginate(this._parentBean ? { ...options, offset: this.offset } : options);
  }

  override resetPagination(): void {
    super.resetPagination();
    if (!this._parentBean) return;
    this.offset = {};
    this.next_offset = {};
  }

  private chooseModules(options: SyncSettings): string[] {
    const visible = app.metadata.getModuleNames({ filter: 'visible', access: 'list' });
    const given = options.module_list ?? this.getOption().module_list ?? options.params?.module_list;
    const wanted = Array.isArray(given) ? given : (this.module_list ?? visible);
    this.module_list = wanted;
    const modules = this.isStaticModuleList ? wanted : intersection(wanted, visible);
    if (!(options.myItems ?? this.myItems)) return modules;
    return modules.filter((module) => app.metadata.getModule(module, 'fields')?.assigned_user_id);
  }

  private followLink(name: string, link: BeanCollection): void {
    this._linkedCollections.set(name, link);
    this.listenTo(link, 'add', (record: TarvoBean) => {
      if (!this._updating) super.set(record, JOIN);
    });
    this.listenTo(link, 'remove', (record: TarvoBean) => {
      if (!this._updating) super.remove(record);
    });
    this.listenTo(link, 'reset', () => this.takeOver(name, link));
    this.takeOver(name, link);
  }

  /** Replaces the records of one link with the current ones in its collection. */
  private takeOver(name: string, link: BeanCollection): void {
    const silent = this._updating;
    super.remove(
      this.filter((record) => getLinkName(record) === name),
      { silent },
    );
    super.set(link.models, { ...JOIN, silent });
  }

  /** Updates the links' collections, and ignores the events that they fire meanwhile. */
  private updateLinks(update: () => void): void {
    const isNested = this._updating;
    this._updating = true;
    try {
      update();
    } finally {
      this._updating = isNested;
    }
  }

  /** The link given by the record, or all links to its module. */
  private getLinksOf(record: TarvoBean): BeanCollection[] {
    const name = getLinkName(record);
    const links = [...this._linkedCollections];
    const own = links.filter(([link, { module }]) => (name ? link === name : module === record.module));
    return own.map(([, link]) => link);
  }

  // For extensions

  groupByModule(): Record<string, TarvoBean[]> {
    return this.groupBy((record) => record.module);
  }
}

/** The link through which a record belongs to the parent record. */
function getLinkName(source: BeanSource): string {
  const link = source instanceof Model ? source.get('_link') : source._link;
  return typeof link === 'string' ? link : '';
}
