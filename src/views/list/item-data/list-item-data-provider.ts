import { upperFirst } from 'lodash-es';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { InnerListView } from '../inner-list-view';
import { baseProvider } from './base-provider';
import { builtInProviders } from './built-in-providers';

/** What an item's template shows. */
export type ItemData = Record<string, unknown>;

/** Turns a record of a list into the data of its item. */
export interface ListItemDataProvider {
  name: string;
  parent: ListItemDataProvider | null;
  prepareItemData(record: TarvoBean, view: InnerListView, options?: unknown): ItemData;
  /** The id that stands in the item's markup ... */
  buildId(record: TarvoBean): string;
  /** ... and the key under which the collection has the record. */
  extractId(id: string): string;
  /** The fields of an item whose layout the user can change. */
  preparePanels(view: InnerListView): ItemData;
  /** The fields of any other item. */
  prepareFields(record: TarvoBean, view: InnerListView): ItemData;
}

/** A provider as it is added: what it leaves out, it has from its parent. */
export type ProviderDefinition = Partial<Omit<ListItemDataProvider, 'parent'>> & {
  /** The parent or its name; without one it is the provider of plain lists. */
  parent?: string | ListItemDataProvider | null;
};

declare module '../../../framework/app' {
  interface Services {
    listItemDataProviders: ListItemDataProviderRegistry;
  }
}

/** The providers that lists choose from, by name. */
export class ListItemDataProviderRegistry {
  /** Each stands here twice: "list-item" is also "ListItem". */
  readonly storage: Record<string, ListItemDataProvider | undefined> = {};

  constructor() {
    for (const definition of [baseProvider, ...builtInProviders]) this.add(definition);
  }

  /** Adds a provider, in place of one of the same name. */
  add({ parent, ...members }: ProviderDefinition): void {
    const named = typeof parent === 'string' ? this.storage[parent] : parent;
    const inherited = named ?? baseProvider;
    const provider = { ...inherited, ...members };
    provider.parent = provider.name === baseProvider.name ? null : inherited;
    this.storage[provider.name] = provider;
    this.storage[provider.name.split('-').map(upperFirst).join('')] = provider;
  }
}

/** The providers of every list of the app. */
export const listItemDataProviderRegistry = new ListItemDataProviderRegistry();
