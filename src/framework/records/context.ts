import type { Bean } from './bean';
import type { BeanCollection } from './bean-collection';
import { type Attributes, Model, type SetOptions } from './model';
import type { SyncSettings } from './sync-options';
import type { TarvoBean } from './tarvo-bean';

/** What a screen or component is about. Further attributes are its creator's own. */
export interface ContextAttributes extends Attributes {
  module?: string;
  modelId?: string;
  /** A new record. */
  create?: boolean;
  /** Link field, when the context is about the records related to a parent record. */
  link?: string;
  parentModel?: Bean;
  parentModule?: string;
  parentModelId?: string;
  /** Records of several modules. */
  mixed?: boolean;
  model?: TarvoBean;
  collection?: BeanCollection;
  /** False keeps `loadData` from loading. */
  fetch?: boolean;
  fields?: string[];
  dataView?: string;
  limit?: number;
  module_list?: string[];
  viewed?: boolean;
  skipFetch?: boolean;
  /** The list that a record screen was opened from. */
  listCollection?: BeanCollection;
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

/** The data of a screen or component: makes its record and collection, and loads them once. */
export declare class Context extends Model<ContextAttributes> {
  parent: Context | null;
  children: Context[];

  prepare(force?: boolean, prepareRelated?: boolean): this;
  /** Loads the record or the collection, once; true when a request was started, whose end the callbacks tell. */
  loadData(options?: SyncSettings & { forceFetch?: boolean }): boolean;
  reloadData(options?: SyncSettings & ResetOptions): void;
  resetLoadFlag(options?: ResetOptions): void;
  isDataFetched(): boolean;
  isCreate(): boolean;
  getChildContext(options?: ChildContextOptions): Context;
  setFetch(fetch: boolean, options?: { recursive?: boolean }): void;
  addFields(names?: string[]): void;
  override clear(options?: SetOptions): this;
}
