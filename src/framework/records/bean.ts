import type { RequestHandle } from '../api/record-requests';
import type { FieldDefinition, FieldDefinitions } from '../metadata/metadata-types';
import type { BeanCollection } from './bean-collection';
import type { MixedBeanCollection } from './mixed-bean-collection';
import { type Attributes, Model, type SetOptions } from './model';
import type { FetchOptions, FieldSet, SaveOptions, SyncSettings } from './sync-options';

/** Field name to what is wrong with it: name of the rule to its detail. */
export type ValidationErrors = Record<string, Record<string, unknown>>;

export type ValidationTask = (
  fields: FieldSet,
  errors: ValidationErrors,
  next: (failure: unknown, fields: FieldSet, errors: ValidationErrors) => void,
) => void;

/** How a record belongs to another one. */
export interface BeanLink {
  name: string;
  bean: Bean;
  isNew?: boolean;
}

/** One record of a module. */
export declare class Bean extends Model {
  module: string;
  fields: FieldDefinitions;
  plugins?: unknown[];
  link?: BeanLink;
  searchInfo?: unknown;
  dataFetched?: boolean;
  inSync?: boolean | null;
  isCopied?: boolean;
  offlineReadDisabled?: boolean;

  fetch(options?: FetchOptions<this>): RequestHandle | undefined;
  save(attributes?: Attributes | null, options?: SaveOptions<this>): RequestHandle | undefined;
  destroy(options?: FetchOptions<this> & { wait?: boolean }): RequestHandle | undefined;
  getFetchRequest(): RequestHandle | null;
  abortFetchRequest(): void;
  dispose(): void;
  getRelatedCollection(link: string): BeanCollection;
  getCollectionField(name: string): MixedBeanCollection | undefined;

  isValidAsync(fields?: FieldSet, callback?: (isValid: boolean, errors: ValidationErrors) => void): void;
  override doValidate(fields?: FieldSet, callback?: (isValid: boolean) => void): void;
  addValidationTask(name: string, task: ValidationTask): void;
  removeValidationTask(name: string): void;
  removeAllValidationTasks(): void;

  copy(source: Bean, fieldNames?: string[], options?: SetOptions): void;
  isCopy(): boolean;
  favorite(flag?: boolean, options?: SaveOptions<this>): RequestHandle | undefined;
  follow(flag?: boolean, options?: SaveOptions<this>): RequestHandle | undefined;
  isFavorite(): boolean;
  getChangeDiff(reference: Attributes, skip?: string[]): Attributes;
  revertAttributes(options?: SetOptions): void;
  setSyncedAttributes(attributes?: Attributes): void;
  getSynced(): Attributes;
  getSynced(name: string): unknown;
  getDefault(): Attributes;
  getDefault(name: string): unknown;
  setDefault(values: Attributes): this;
  setDefault(name: string, value: unknown): this;
  setOption(options: SyncSettings): this;
  setOption(name: string, value: unknown): this;
  unsetOption(name?: string): this;
  getOption(): SyncSettings | undefined;
  getOption(name: string): unknown;
  fieldsOfType(type: string): FieldDefinition[];
  merge(target: Attributes, source: Attributes): Attributes;
}
