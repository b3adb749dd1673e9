import type { HelperOptions } from 'handlebars';
import $ from 'jquery';
import { isUndefined, omitBy, pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ContextMeta } from '../../framework/records/context-meta';
import type { SetOptions } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { componentHelpers } from '../../ui/template-helpers/component-helpers';
import { getLinkFields } from '../../ui/view-field-lists';
import { isSearchModule } from '../filters/ready-filters';
import type { ListParams } from './configurable-list-fields';
import { baseProvider } from './item-data/base-provider';
import { CellWriter } from './item-data/cell-writer';
import { type ListItemDataProvider, listItemDataProviderRegistry } from './item-data/list-item-data-provider';
import type { LayoutField, ListPanel } from './list-layout';
import { type PagedListOptions, PagedListView } from './paged-list-view';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The user has arranged the fields of list items anew. */
    'app:list:fields:changed': [];
  }
}

/** Settings that a list's owner can change; what isn't given stays as the class has it. */
const SETTINGS = [
  'listItemDataProvider',
  'listItemTpl',
  'noRecordsTemplate',
  'isConfigurableListEnabled',
  'isMultiSelectAvailable',
  'contextMenuDisabled',
] as const;

export interface ItemListOptions
  extends PagedListOptions,
    Partial<Pick<ItemListView, (typeof SETTINGS)[number]>> {
  /** Values laid over the data of every item. */
  itemsConfig?: Record<string, unknown>;
  listViewId?: string;
  /** The list view of the module's metadata whose fields the items show. */
  listViewMetaRef?: string;
  /** Rows of field names by panel, for a list whose items the user hasn't arranged. */
  defaultFieldsLayout?: Record<string, string[][]>;
  contextMenuOnSwipeDisabled?: boolean;
}

/** Draws the records of a list, each by itself: a page that is added leaves the items before it alone. */
export abstract class ItemListView extends PagedListView {
  /** What turns records into the data of their items, by name. */
  static readonly listItemDataProviders = listItemDataProviderRegistry.storage;

  declare options: ItemListOptions;
  listItemDataProvider = 'list-item';
  listItemTpl = 'list-item';
  noRecordsTemplate = 'list-no-records';
  itemsConfig: Record<string, unknown> = {};
  listViewId = '';
  /** For a list whose items can't be arranged. */
  listParams?: ListParams;
  isMultiSelectAvailable = false;
  contextMenuDisabled = false;
  /** Items open their menu when they are dragged aside. */
  isListItemSwippable = true;

  /** The user can arrange the fields of the items. */
  isConfigurableListEnabled = true;
  hasConfiguredFields = false;
  panels: ListPanel[] = [];
  panelsFields: LayoutField[] = [];
  /** The field by which the list is sorted, where the items don't show it anyway. */
  sortBy: ViewField | null = null;
  /** A value of the link between the records and the one that the list belongs to. */
  relationshipField?: ViewField;
  modContextData: Record<string, ContextMeta | undefined> = {};
  cells = new CellWriter(this);

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'app:list:fields:changed': () => this.onFieldsChanged() };
  }

  override initialize(options: ItemListOptions): void {
    Object.assign(this, omitBy(pick(options, SETTINGS), isUndefined));
    this.setPanels(options);
    this.hasConfiguredFields = this.panels.length > 0;
    this.modContextData = app.contextMetaManager.getContextMeta('list');
    super.initialize(options);
    this.itemsConfig = { ...this.itemsConfig, ...options.itemsConfig };
    this.listViewId = options.listViewId ?? `listing-${this.module}`;
    this.isListItemSwippable = !options.contextMenuOnSwipeDisabled || isSearchModule(this.module ?? '');
    [this.relationshipField] = getLinkFields(this);
  }

  override bindCollectionEvents(): void {
    super.bindCollectionEvents();
    this.listenTo(this.collection, 'change', this.onItemChanged);
  }

  // Fields

  override getDataView(): string {
    return 'list';
  }

  getPanels(): ListPanel[] {
    return this.panels;
  }

  /** Takes the layout of the items as the user has it now. */
  setPanels({ defaultFieldsLayout, listViewMetaRef, module = '' }: ItemListOptions): void {
    const layout = this.isConfigurableListEnabled
      ? app.listLayouts.getListConfigPopulated(module, defaultFieldsLayout, listViewMetaRef)
      : undefined;
    this.panels = layout?.panels ?? [];
    this.panelsFields = layout?.fields ?? [];
    this.cells = new CellWriter(this);
  }

  override getDisplayFields(): ViewField[] {
    if (this.hasConfiguredFields) return this.panelsFields;
    const count = app.listLayouts.getDefaultListFieldNumber(this.module ?? '', this.listParams);
    return super.getDisplayFields().slice(0, count);
  }

  /** Finds out whether the items must show the field by which they are sorted. */
  setSortByField(): void {
    const module = this.module ?? '';
    const [name] = this.getCurrentState().order_by?.split(':') ?? [];
    const shown = this.hasConfiguredFields
      ? this.panelsFields
      : this.modContextData[module]?.additionalListFields;
    const isShown = !name || shown?.some((field) => field.name === name);
    const definition = isShown
      ? undefined
      : (this.getFieldMeta(name, true) ?? app.metadata.getField({ module, name }));
    const label = definition?.label || definition?.vname || name;
    this.sortBy = definition ? { name, type: definition.type, label: String(label) } : null;
  }

  onFieldsChanged(): void {
    this.setPanels(this.options);
    this.displayFields = this.getDisplayFields();
    this.setSortByField();
    this.render();
    this.setNoRecLabelVisible(!this.collection.length);
  }

  // Items

  /** The template of a record's item; a list of several kinds of item chooses by the record. */
  getListItemTpl(_record?: TarvoBean): string {
    return this.listItemTpl;
  }

  setListItemTpl(name?: string): void {
    if (name) this.listItemTpl = name;
  }

  getListItemDataProvider(_record?: TarvoBean): string {
    return this.listItemDataProvider;
  }

  setListItemDataProvider(name?: string): void {
    if (name) this.listItemDataProvider = name;
  }

  #getProvider(record?: TarvoBean): ListItemDataProvider {
    return app.listItemDataProviders.storage[this.getListItemDataProvider(record)] ?? baseProvider;
  }

  /** The record of an item, by the id in its markup. */
  getModel(itemId: string): TarvoBean | undefined {
    return this.collection.get(this.#getProvider().extractId(itemId));
  }

  /** The element of a record, or of its id; an empty set when there is none. */
  getListItemEl(record: TarvoBean | string): JQuery {
    const known = typeof record === 'string' ? this.collection.get(record) : record;
    const id = known ? this.#getProvider(known).buildId(known) : '';
    return this.$(`.items > [data-id="${CSS.escape(id)}"]`);
  }

  #drawItem(record: TarvoBean, place: ($item: JQuery) => void): void {
    const lastFieldId = app.view.getFieldId();
    const markup = componentHelpers.listItems([record], this, { hash: {} } as HelperOptions);
    place($(String(markup)));
    for (const [id, field] of this.fields) if (id > lastFieldId) this._renderField(field);
  }

  override onItemAdded(record: TarvoBean, _collection?: BeanCollection, { addTop }: SetOptions = {}): void {
    this.setNoRecLabelVisible(false);
    const $items = this.findPart('.items');
    this.#drawItem(record, ($item) => (addTop ? $items.prepend($item) : $items.append($item)));
  }

  override onItemRemoved(record: TarvoBean): void {
    this.getListItemEl(record).remove();
    this.#disposeFieldsOf(record);
    if (!this.collection.length && !this.collection.inSync) this.setNoRecLabelVisible(true);
  }

  /** Draws an item anew, but for its menu: that can be open. */
  onItemChanged(record: TarvoBean): void {
    const $item = this.getListItemEl(record);
    if (!$item.length) return;
    this.#disposeFieldsOf(record);
    $item.children().not('.menu-container').remove();
    this.#drawItem(record, ($fresh) => $item.prepend($fresh.children().not('.menu-container')));
  }

  #disposeFieldsOf(record: TarvoBean): void {
    for (const [id, field] of this.fields) {
      if (field.model !== record) continue;
      field.dispose();
      this.fields.delete(id);
    }
  }
}
