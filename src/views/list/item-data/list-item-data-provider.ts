import { upperFirst } from 'lodash-es';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { InnerListView } from '../inner-list-view';
import { baseProvider } from './base-provider';
import { builtInProviders } from './built-in-providers';

/** The data for an item's template. */
export type ItemData = Record<string, unknown>;

/** Converts a record of a list to the data of its item. */
export interface ListItemDataProvider {
  name: string;
  parent: ListItemDataProvider | null;
  prepareItemData(record: TarvoBean, view: InnerListView, options?: unknown): ItemData;
  /** The id in the item's markup ... */
  buildId(record: TarvoBean): string;
  /** ... and the record's key in the collection. */
  extractId(id: string): string;
  /** The fields of an item whose layout the user can change. */
  preparePanels(view: InnerListView): ItemData;
  /** The fields of all other items. */
  prepareFields(record: TarvoBean, view: InnerListView): ItemData;
}

/** The definition of a new provider. It inherits missing members from its parent. */
export type ProviderDefinition = Partial<Omit<ListItemDataProvider, 'parent'>> & {
  /** The parent provider or its name. By default the provider of plain lists. */
  parent?: string | ListItemDataProvider | null;
};

declare module '../../../framework/app' {
  interface Services {
    listItemDataProviders: ListItemDataProviderRegistry;
  }
}

/** The providers available to lists, by name. */
export class ListItemDataProviderRegistry {
  /** Each provider is stored under two names: "list-item" and "ListItem". */
  readonly storage: Record<string, ListItemDataProvider | undefined> = {};

  constructor() {
    for (const definition of [baseProvider, ...builtInProviders]) this.add(definition);
  }

  /** Adds a provider. Replaces an existing one with the same name. */
  add({ parent, ...members }: ProviderDefinition): void {
    const named = typeof parent === 'string' ? this.storage[parent] : parent;
    const inherited = named ?? baseProvider;
    const provider = { ...inherited, ...members };
    provider.parent = provider.name === baseProvider.name ? null : inherited;
    this.storage[provider.name] = provider;
    this.storage[provider.name.split('-').map(upperFirst).join('')] = provider;
  }
}

/** The providers for all lists of the app. */
export const listItemDataProviderRegistry = new ListItemDataProviderRegistry();
