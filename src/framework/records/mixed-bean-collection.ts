import { groupBy, intersection, omit } from 'lodash-es';
import { app } from '../app';
import type { Bean } from './bean';
import { BeanCollection, type BeanSource, type CollectionOptions } from './bean-collection';
import { Model, type SetOptions } from './model';
import { answerWith } from './sync/answer-with';
import type { FetchOptions, SyncResult, SyncSettings } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

export interface MixedCollectionOptions extends CollectionOptions {
  /** Link name to the collection of its records, or to the module to make one of. */
  links?: Record<string, BeanCollection | string>;
  /** The record whose collection-type field holds the records. */
  parentBean?: Bean;
  collectionField?: string;
}

/** Adds records, and leaves those that are there as they are. */
const JOIN = { add: true, merge: false, remove: false };

/** For a load that can't find anything. */
const answerNothing = answerWith({ records: [], next_offset: -1 });

/**
 * Records of several modules: search results, recently viewed records, or the value of a collection-type
 * field. The latter is made of one collection a link, which it mirrors; links to be saved are remembered
 * there.
 */
export class MixedBeanCollection extends BeanCollection {
  /** The modules of the last load, as the caller gave them. */
  declare module_list?: string[];
  /** The list of modules is not to be narrowed to those that the user can see. */
  declare isStaticModuleList?: boolean;
  /** Number of hits by module, and the tags found: extras of a search's answer. */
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

  groupByModule(): Record<string, TarvoBean[]> {
    return this.groupBy((record) => record.module);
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
   * Searches the modules that the user can see, or the given ones of them. The value of a collection-type
   * field loads the records of the field.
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

  /** Loads a further page; for a collection-type field, the next records of each of its links. */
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

  /** Replaces the records of one link by those that its collection holds now. */
  private takeOver(name: string, link: BeanCollection): void {
    const silent = this._updating;
    super.remove(
      this.filter((record) => getLinkName(record) === name),
      { silent },
    );
    super.set(link.models, { ...JOIN, silent });
  }

  /** Hands changes on to the links. What they tell of them is no news here. */
  private updateLinks(update: () => void): void {
    const isNested = this._updating;
    this._updating = true;
    try {
      update();
    } finally {
      this._updating = isNested;
    }
  }

  /** The link that the record names, else every one that leads to its module. */
  private getLinksOf(record: TarvoBean): BeanCollection[] {
    const name = getLinkName(record);
    const links = [...this._linkedCollections];
    const own = links.filter(([link, { module }]) => (name ? link === name : module === record.module));
    return own.map(([, link]) => link);
  }
}

/** The link by which a record belongs to the owner of the collection. */
function getLinkName(source: BeanSource): string {
  const link = source instanceof Model ? source.get('_link') : source._link;
  return typeof link === 'string' ? link : '';
}
