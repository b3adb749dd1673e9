import { isEmpty, omit } from 'lodash-es';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import { buildRoute } from '../../app/utils/routes';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Endpoint } from '../../framework/records/sync-options';
import { generateUUID } from '../../framework/utils';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { SavedFilter } from '../../views/filters/saved-filter';
import { type FilteredListOptions, FilteredListView } from '../../views/list/filtered-list-view';
import type { InnerListOptions } from '../../views/list/inner-list-view';
import type { ListLoadOptions } from '../../views/list/list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'reports-records-list': typeof ReportsRecordsListView;
  }
}

/** A part of a report's chart: a bar, a slice or a point. */
export interface ReportPart {
  reportId: string;
  /** The module of the records. */
  reportModule: string;
  /** The groups of this part: field names with their values. */
  groupFilters?: Record<string, unknown[]>[];
  groupFiltersNameDef?: {
    groupName?: string;
    groupValue?: string;
    seriesName?: string;
    seriesValue?: string;
  };
  /** Conditions that the user has set instead of those saved with the report. */
  filtersDef?: object;
  useSavedFilters?: boolean;
  /** Converts the part to list conditions. */
  filterDef?: FilterClause[];
}

export interface ReportsRecordsOptions extends FilteredListOptions {
  initOptions?: FilteredListOptions['initOptions'] & Partial<ReportPart>;
}

/** The records behind a part of a report's chart. Only the report knows which records these are. */
export class ReportsRecordsListView extends FilteredListView {
  declare options: ReportsRecordsOptions;
  override isSearchEnabled = false;
  #part: Partial<ReportPart> = {};
  #partFilter?: SavedFilter;

  override initialize(options: ReportsRecordsOptions): void {
    this.#part = options.initOptions ?? {};
    this.#partFilter = toFilter(this.#part);
    super.initialize(
      Object.assign(options, {
        module: this.#part.reportModule,
        // The caller's options for the list don't apply to the surrounding screen.
        meta: undefined,
        initOptions: {
          predefinedFilters: [this.#partFilter],
          isStatePersistent: false,
          isInactive: true,
          getListStateParams: (settings: ListLoadOptions) => this.#askReport(settings),
        },
      }),
    );
  }

  override isFiltersAvailable(options: ReportsRecordsOptions): boolean {
    return !isEmpty(this.#part.filterDef) || super.isFiltersAvailable(options);
  }

  override getListViewDef(options: ReportsRecordsOptions): ViewDefinition & InnerListOptions {
    return {
      ...super.getListViewDef(options),
      navigationName: NavigationInitiator.DASHLET_LIST,
      buildRecordRoute: ({ model, hash: { action } }) => buildRoute(model, { hash: { action } }),
    };
  }

  /** With any other filter, the list asks the module like all other lists. */
  #askReport(settings: ListLoadOptions): ListLoadOptions {
    const filter = this.filterBar?.getActiveFilter();
    if (filter && filter.id !== this.#partFilter?.id) return settings;
    return { ...settings, params: { ...settings.params, skipOfflineRead: true }, endpoint: this.#loadPart };
  }

  readonly #loadPart: Endpoint = (method, _collection, { params, apiOptions }, callbacks) => {
    const { reportId: id, groupFilters, filtersDef, useSavedFilters } = this.#part;
    const query = {
      ...omit(params, 'filter', 'skipOfflineRead'),
      view: 'list',
      group_filters: groupFilters,
      filtersDef,
      fields: this.getCurrentList()?.getFullFieldList().join(','),
      erased_fields: true,
      use_saved_filters: Boolean(useSavedFilters),
    };
    return app.api.call(
      method,
      app.api.buildURL('Reports', 'records', { id }, query),
      null,
      callbacks,
      apiOptions,
    );
  };
}

/** Names the part by its groups, for example "Banking - Customer". */
function toFilter({ groupFiltersNameDef = {}, filterDef }: Partial<ReportPart>): SavedFilter {
  const { groupValue = '', seriesValue } = groupFiltersNameDef;
  const name = seriesValue ? `${groupValue} - ${seriesValue}` : groupValue;
  return { id: generateUUID(), name, active: true, filter_definition: filterDef };
}
