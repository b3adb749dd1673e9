import type { HttpError } from '../api/http-error';
import type { QueryParams, RequestMethod, RequestOptions } from '../api/record-requests';
import { Emitter } from '../emitter';
import type { FieldDefinition, ModuleMetadata } from '../metadata/metadata-types';
import type { Bean } from './bean';
import type { BeanCollection, CollectionOptions } from './bean-collection';
import type { MixedBeanCollection, MixedCollectionOptions } from './mixed-bean-collection';
import type { Attributes, RecordSource, SetOptions } from './model';
import type { SyncOptions, SyncResult } from './sync-options';
import type { BeanClass, TarvoBean } from './tarvo-bean';

type BeanSources = RecordSource<TarvoBean>[] | null;

export interface AsyncRequest {
  loader: { url: string; data?: unknown; method?: RequestMethod; apiOptions?: RequestOptions };
  alerts?: {
    loading?: string | false;
    success?: string | false | ((result: unknown) => string | false);
    error?: string | ((error: HttpError) => string);
    method?: string;
  };
  shouldSwallowPromiseError?: boolean;
}

/** Makes records and collections of the right class and turns every load and save into one request. */
export declare class DataManager extends Emitter {
  beanModel: BeanClass;
  beanCollection: typeof BeanCollection;
  mixedBeanCollection: typeof MixedBeanCollection;
  readonly dataView: { LIST: 'list'; DETAIL: 'detail'; EDIT: 'edit'; RECORD: 'record' };

  init(): void;
  declareModels(modules?: Record<string, ModuleMetadata>): void;
  declareModel(
    module?: string,
    moduleMeta?: ModuleMetadata,
    platform?: string,
    modelController?: object,
    collectionController?: object,
  ): void;
  reset(module?: string): void;
  getBeanClass(module?: string): BeanClass;
  createBean(module?: string, attributes?: Attributes | null, options?: SetOptions): TarvoBean;
  createBeanCollection(module?: string, records?: BeanSources, options?: CollectionOptions): BeanCollection;
  createMixedBeanCollection(records?: BeanSources, options?: MixedCollectionOptions): MixedBeanCollection;
  createRelatedBean(
    parent: Bean,
    record: TarvoBean | string | null,
    link: string,
    attributes?: Attributes,
  ): TarvoBean;
  createRelatedCollection(parent: Bean, link: string, records?: BeanSources): BeanCollection;

  getRelatedModule(module: string, link: string): string | false;
  canHaveMany(module: string, link: string): boolean;
  getOppositeLink(module: string, link: string): string | false;
  getRelateFields(module: string, link: string): FieldDefinition[];
  getRelationFields(module: string, link: string): string[] | false;
  getRelationshipFields(module: string, link: string): string[] | null;
  getRelatedNameField(module: string, idField: string): FieldDefinition | undefined;

  getEditableFields(model: Bean, fields?: string[]): Attributes;
  sync(method: RequestMethod, model: Bean | BeanCollection, options?: SyncOptions): SyncResult;
  parseOptionsForSync(method: RequestMethod, model: Bean | BeanCollection, options: SyncOptions): QueryParams;
  /** Runs any request with the alerts of a load or save. */
  syncAsync(request: AsyncRequest): Promise<unknown>;
}

declare module '../app' {
  interface Services {
    data: DataManager;
  }
}
