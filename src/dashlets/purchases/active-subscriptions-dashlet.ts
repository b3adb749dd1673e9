import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { FilterClause } from '../../framework/records/filter-clause';
import { answerWith } from '../../framework/records/sync/answer-with';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { DashletViewOptions } from '../base/dashlet-view';
import { type ListCriteria, ListViewDashlet } from '../lists/list-view-dashlet';
import { createSubscriptionsEndpoint } from './read-subscriptions';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'active-subscriptions': typeof ActiveSubscriptionsDashlet;
  }
}

const MODULE = 'Purchases';
const FIELDS = ['name', 'account_id', 'start_date', 'end_date', 'currency_id', 'pli_collection'];

/** The labels of the sort options. Options without an entry use the label of their field. */
const TIMES: Record<string, string> = {
  service_remaining_time_ms: 'LBL_ACTIVE_SUBSCRIPTIONS_FIELD_TIMEREMAINING',
  service_duration_ms: 'LBL_ACTIVE_SUBSCRIPTIONS_FIELD_DURATION',
};
const SORT_FIELDS = ['start_date', 'end_date', 'total_quantity', 'total_revenue'];

/** Shows a customer's current subscriptions on a shared timeline. */
export class ActiveSubscriptionsDashlet extends ListViewDashlet {
  override className = 'dashlet active-subscriptions-dashlet';
  override isStateDisabled = true;
  override isSearchEnabled = true;
  #searchText = '';
  #isDescending = false;

  override getViewDefs(options: DashletViewOptions): ViewDefinition[] {
    const { fields = FIELDS } = this.dashletParams;
    const listParams = { module: MODULE, fields: [fields, 'currency_id'].flat().map(String), limit: 1000 };
    return [
      {
        ...this.defineList(options, listParams),
        listItemTpl: 'active-subscriptions-list-item',
        listItemDataProvider: 'active-subscriptions',
        labelNoRecords: app.lang.get('LBL_NO_ACTIVE_SUBSCRIPTIONS', MODULE),
        isConfigurableListEnabled: false,
        contextMenuDisabled: true,
      },
    ];
  }

  override getCriteria(): ListCriteria {
    const accountId = this.#getAccountId();
    // The server would return the purchases that have no customer either.
    if (!accountId) return { endpoint: answerWith({ records: [], next_offset: -1 }) };
    const today = app.date().formatServer(true);
    const filter: FilterClause[] = [
      { account_id: { $equals: accountId } },
      { service: { $equals: 1 } },
      { start_date: { $lte: today } },
      { end_date: { $gte: today } },
    ];
    if (this.#searchText) filter.push({ name: { $contains: this.#searchText } });
    return { filter, endpoint: this.#endpoint };
  }

  /** Returns the id of the customer, if any: the record itself or the account in one of its fields. */
  #getAccountId(): unknown {
    const { parentModel } = this.options;
    const field = this.settings.linked_subscriptions_account_field;
    return field ? parentModel?.get(String(field)) : parentModel?.id;
  }

  readonly #endpoint = createSubscriptionsEndpoint(({ start, end }) => {
    const [list] = this.getViews();
    // The list items use these dates to draw their bars.
    if (list) Object.assign(list, { _minDate: start, _maxDate: end, _loadTime: Date.now() });
  });

  /**
   * The record can get another customer. Leaves out the sort order, because the app sorts the list itself and needs no
   * new request.
   */
  override getChoice(): object {
    return { search: this.#searchText, accountId: this.#getAccountId() };
  }

  override onSearch(text: string): void {
    this.#searchText = text;
    this.loadData({ forceFetch: true }).finally(() => this.searchBox?.hideProgress());
  }

  // Sorting

  override getFilterFields(): ViewField[] {
    const getLabel = (name: string) => TIMES[name] ?? app.metadata.getField({ module: MODULE, name })?.vname;
    const names = [...Object.keys(TIMES), ...SORT_FIELDS];
    const options = names.map((name) => [name, app.lang.get(getLabel(name) ?? name, MODULE)]);
    return [
      {
        name: 'order_by',
        type: 'enum-sortable',
        label: 'LBL_MOBILE_SORT_BY',
        options: Object.fromEntries(options),
        default: names[0],
        defaultSortOrder: 'asc',
        sortOrderHandler: (direction: string) => {
          this.#isDescending = direction === 'desc';
          this.#sort();
        },
      },
    ];
  }

  /** Sorts the loaded subscriptions without a new request. */
  override onFilterChange(): void {
    this.#sort();
  }

  #sort(): void {
    const [list] = this.getViews();
    list?.collection?.sort({ silent: true });
    list?.render();
  }

  override createView(definition: ViewDefinition) {
    const list = super.createView(definition);
    const compare = (a: TarvoBean, b: TarvoBean) => {
      const field = String(this.viewState.filters.get('order_by') ?? Object.keys(TIMES)[0]);
      const order = compareValues(a.get(field), b.get(field));
      return this.#isDescending ? -order : order;
    };
    if (list.collection) list.collection.comparator = compare;
    return list;
  }
}

/** Compares numbers as numbers, because amounts arrive as text. */
function compareValues(a: unknown, b: unknown): number {
  const difference = Number(a) - Number(b);
  return Number.isNaN(difference) ? String(a).localeCompare(String(b)) : difference;
}
