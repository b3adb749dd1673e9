import type { Bean } from './bean';
import { BeanCollection, type CollectionOptions } from './bean-collection';
import type { RecordSource } from './model';
import type { TarvoBean } from './tarvo-bean';

export interface MixedCollectionOptions extends CollectionOptions {
  links?: Record<string, BeanCollection | string>;
  parentBean?: Bean;
  collectionField?: string;
}

/** Records of several modules: search results, recently viewed records, or the value of a collection-type field. */
export declare class MixedBeanCollection extends BeanCollection {
  module_list?: string[];
  isStaticModuleList?: boolean;
  xmod_aggs?: unknown;
  tags?: unknown;

  constructor(records?: RecordSource<TarvoBean>[] | null, options?: MixedCollectionOptions);
  groupByModule(): Record<string, TarvoBean[]>;
}
