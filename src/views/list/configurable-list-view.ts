import { compact, find, isUndefined, map, omitBy, pick, union } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Template } from '../../framework/components/template-registry';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import type { FilterClause } from '../../framework/records/filter-clause';
import { answerWith } from '../../framework/records/sync/answer-with';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { getFilterGroups } from '../filters/ready-filters';
import { readClauses } from '../filters/saved-filter';
import type { ListParams } from './configurable-list-fields';
import { type InnerListOptions, InnerListView } from './inner-list-view';
import type { ListLoadOptions } from './list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'configurable-list': typeof ConfigurableListView;
  }
}

/** Describes what a list shows. */
export interface ConfigurableListParams extends ListParams {
  module?: string;
  /** The parent record, and the link to the records to list. */
  parentModel?: TarvoBean;
  link?: string;
  /** The fields of the items, used until the user arranges them. */
  display_columns?: string[];
  /** Additional fields to load. */
  fields?: string[];
  /** Number of records per page. */
  limit?: number;
  /** Conditions, or an object that has them in `filter_definition`. */
  filter?: object;
  /** A filter of the module or a saved filter of the user. Without one, the list shows the user's own records. */
  filter_id?: string;
  template?: Template | string;
  listItemTpl?: string;
  listItemDataProvider?: string;
}

export interface ConfigurableListOptions extends InnerListOptions {
  listParams?: ConfigurableListParams;
}

/** Parameters that every list accepts as options. */
const OPTIONS = ['module', 'template', 'listItemTpl', 'listItemDataProvider'] as const;

const OWN_RECORDS = 'assigned_to_me';

/** A list that is configured by parameters, for example in a dashlet, and not by the surrounding screen. */
export class ConfigurableListView extends InnerListView {
  declare options: ConfigurableListOptions;
  override listParams: ConfigurableListParams = {};
  /** Taps on the items do nothing. */
  disableItemClick = false;
  /** Keeps texts such as "5 minutes ago" up to date. */
  isLiveRelativeDateEnabled = true;
  #liveDates: HTMLElement[] = [];
  /** The user's saved filter. The list asks for its conditions before it asks the server for records. */
  #savedFilterId?: string;
  #filterRequest?: Promise<void>;
  /** The server no longer has the link, so no records belong to the list. */
  #isLinkLost = false;

  override initialize(options: ConfigurableListOptions): void {
    this.listParams = options.listParams ?? {};
    Object.assign(options, omitBy(pick(this.listParams, OPTIONS), isUndefined));
    const columns = this.#getColumns(options.module);
    if (columns.length) options.meta = { panels: [{ fields: columns }] };
    super.initialize(options);
    const [titleField, ...additionalFields] = this.displayFields;
    this.itemsConfig = { titleField, additionalFields, ...this.itemsConfig };
    this.#chooseFilter();
  }

  #getColumns(module = ''): ViewField[] {
    const { display_columns = [] } = this.listParams;
    const fields = display_columns.flatMap((name) => app.metadata.getField({ module, name }) ?? []);
    return fields.map((field) => ({ label: field.vname, ...field }));
  }

  /** The records are independent of those on the screen. */
  override initViewContext({ module }: ConfigurableListOptions): Context {
    const { limit, link, parentModel } = this.listParams;
    if (!link || !parentModel) return new Context({ module, limit }).prepare();
    this.#isLinkLost = !app.metadata.getField({ module: parentModel.module, name: link });
    return new Context({ module, limit, ...(!this.#isLinkLost && { link, parentModel }) }).prepare();
  }

  override get emptyHint(): string {
    return this.#isLinkLost ? 'LBL_MOBILE_LINK_LOST' : super.emptyHint;
  }

  override getContextFields(): string[] {
    return union(super.getContextFields(), this.listParams.fields, compact(map(this.displayFields, 'name')));
  }

  // The filter

  #chooseFilter(): void {
    const { filter, filter_id = OWN_RECORDS } = this.listParams;
    const ready = find(getFilterGroups(this.module ?? '').basic?.filters, { id: filter_id });
    this.collection.filterDef = filter ? readFilter(filter) : ready?.filter_definition;
    // A module without assigned users shows all records.
    if (filter || ready || !this.listParams.filter_id) return;
    this.#savedFilterId = filter_id;
    // A deleted filter isn't named.
    this.listenTo(app.events, 'app:filters:changed', (id = filter_id) => {
      if (id === filter_id) this.loadData({ forceFetch: true });
    });
  }

  /** Loads no records if the user's filter can't be loaded: showing all of them would be wrong. */
  override async loadData(options?: ListLoadOptions): Promise<void> {
    if (this.#savedFilterId && (options?.forceFetch || !this.collection.filterDef)) {
      this.#filterRequest ??= this.#readFilter(this.#savedFilterId);
      await this.#filterRequest;
      if (this.disposed || !this.collection.filterDef) return;
    }
    const endpoint = this.#isLinkLost ? answerWith({ records: [], next_offset: -1 }) : undefined;
    await super.loadData({ ...options, ...(endpoint && { endpoint }) });
  }

  async #readFilter(id: string): Promise<void> {
    const options = {};
    this.loads.start(options);
    try {
      const filter = app.data.createBean('Filters', { id });
      await filter.fetchAsync({ message: null });
      const clauses = readClauses(filter.get('filter_definition')) ?? [];
      if (!this.disposed) this.collection.filterDef = clauses;
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      // Until the server can be asked again, the conditions stay.
      if (this.disposed || (this.collection.filterDef && !error.isOutOfReach)) return;
      this.collection.filterDef = undefined;
      this.collection.reset();
      this.onDataSyncError('read', options, error);
      this.onDataSyncComplete('read', options);
    } finally {
      this.#filterRequest = undefined;
    }
  }

  // Items

  override onItemElementClick(event: JQuery.ClickEvent): unknown {
    const isLink = event.target.closest('a') !== null;
    return this.disableItemClick || isLink ? undefined : super.onItemElementClick(event);
  }

  override onItemChanged(record: TarvoBean): void {
    super.onItemChanged(record);
    if (!this.collection.inSync) this.#followDates();
  }

  override onDataSyncStart(...load: Parameters<InnerListView['onDataSyncStart']>): void {
    this.#releaseDates();
    super.onDataSyncStart(...load);
  }

  override onDataSyncComplete(...load: Parameters<InnerListView['onDataSyncComplete']>): void {
    super.onDataSyncComplete(...load);
    this.#followDates();
  }

  #followDates(): void {
    this.#releaseDates();
    if (!this.isLiveRelativeDateEnabled) return;
    this.#liveDates = this.$('.items time').get();
    app.liveRelativeDates.add(this.#liveDates);
  }

  #releaseDates(): void {
    app.liveRelativeDates.destroy(this.#liveDates);
    this.#liveDates = [];
  }

  protected override _dispose(): void {
    const { context } = this;
    this.#releaseDates();
    super._dispose();
    context.clear();
  }
}

function readFilter(filter: object): FilterClause[] | undefined {
  const { filter_definition: definition = filter } = membersOf(filter);
  return readClauses(definition);
}
