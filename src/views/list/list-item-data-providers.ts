import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { InnerListView } from './inner-list-view';

export type ItemData = Record<string, unknown>;

/** Turns a record of a list into the data from which its item is drawn. */
export interface ListItemDataProvider {
  name: string;
  parent: ListItemDataProvider | null;
  prepareItemData(record: TarvoBean, view: InnerListView, options?: unknown): ItemData;
  /** The id by which the item's element is found ... */
  buildId(record: TarvoBean): string;
  /** ... and the key under which the collection has its record. */
  extractId(id: string): string;
  /** The fields of an item whose layout the user can change. */
  preparePanels(view: InnerListView): ItemData;
  /** The fields of any other item. */
  prepareFields(record: TarvoBean, view: InnerListView): ItemData;
}

/** A provider as it is added: what it leaves out, it has from its parent. */
export type ListItemDataProviderDefinition = Partial<Omit<ListItemDataProvider, 'parent'>> & {
  parent?: string | ListItemDataProvider;
};
