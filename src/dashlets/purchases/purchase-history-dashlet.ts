/*
 * Lists the purchases of one customer in a dashlet and opens the line items of a purchase inside
 * its entry. The customer is the account that the dashlet is on, or the one that a field of
 * another record refers to. The view state holds the search and the sort order; getCriteria and
 * loadData read them for each load. Expanded line items are separate views, which the dashlet
 * keeps by purchase id and disposes of itself.
 */
import { mapValues } from 'lodash-es';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { InnerListView } from '../../views/list/inner-list-view';
import type { DashletState } from '../base/dashlet-states';
import type { DashletViewOptions } from '../base/dashlet-view';
import { type ListCriteria, ListViewDashlet } from '../lists/list-view-dashlet';
import { ExpandedPurchaseView } from './expanded-purchase-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'purchase-history': typeof PurchaseHistoryDashlet;
  }
}

const MODULE = 'Purchases';
const FIELDS = ['name', 'start_date', 'end_date', 'total_quantity', 'total_revenue'];

/** Everything that a customer has bought. The user can expand each purchase to see its line items. */
export class PurchaseHistoryDashlet extends ListViewDashlet {
  override className = 'dashlet purchase-history-dashlet';
  override isSearchEnabled = true;
  /** The line items of the expanded purchases, by purchase id. */
  readonly #items = new Map<string, ExpandedPurchaseView>();

  override events(own?: DomEvents): DomEvents {
    // The caller's events are spread last, so a subclass can replace the handler of the toggler.
    return super.events({ 'click .toggler-button': this.onTogglePliList, ...own });
  }

  override initialize(options: DashletViewOptions): void {
    super.initialize(options);
    const { linked_account_field: field } = this.settings;
    const { parentModel } = options;
    // The linked field decides which account the filter names. When it changes, the loaded
    // purchases belong to the previous customer, so they are fetched again.
    if (field && parentModel) {
      this.listenTo(parentModel, `change:${field}`, () => this.loadData({ forceFetch: true }));
    }
  }

  override getViewDefs(options: DashletViewOptions): ViewDefinition[] {
    const { fields = FIELDS } = this.dashletParams;
    // The currency is requested even if the settings choose their own fields, since the revenue is
    // an amount of money. `flat` merges the chosen fields and the extra one into a single list.
    const listParams = { module: MODULE, fields: [fields, 'currency_id'].flat().map(String) };
    return [
      {
        ...this.defineList(options, listParams),
        listItemTpl: 'purchase-history-list-item',
        labelNoRecords: app.lang.get('LBL_NO_PURCHASE_HISTORY', MODULE),
        isConfigurableListEnabled: false,
        contextMenuDisabled: true,
      },
    ];
  }

  /**
   * For account a1 and the search "Oven", this gives `$and` with `account_id` equal to a1 and
   * `name` containing Oven. Without a search, only the account condition remains.
   */
  override getCriteria(): ListCriteria {
    const query = this.viewState.filters.get('query');
    const conditions: FilterClause[] = [
      { account_id: { $equals: this.#getAccountId() } },
      ...(query ? [{ name: { $contains: query } }] : []),
    ];
    return { filter: [{ $and: conditions }] };
  }

  /** The record can get another customer. */
  override getChoice(): object {
    return { ...super.getChoice(), accountId: this.#getAccountId() };
  }

  #getAccountId(): string {
    const { parentModel } = this.options;
    const field = String(this.settings.linked_account_field ?? 'account_id');
    // An account is the customer itself. Any other record is asked for the field from the
    // settings, or for `account_id` if they name none.
    const id = parentModel?.module === 'Accounts' ? parentModel.id : parentModel?.get(field);
    // Without a customer, no purchase matches.
    return String(id || 'none');
  }

  override loadData(options?: ReloadOptions): Promise<void> {
    const [list] = this.getViews();
    // The order is saved as field and direction in one text: "name:desc" sorts by name,
    // descending. Any direction other than "desc" becomes ascending, and an empty order leaves
    // that of the collection alone. It has to be set before super loads the list.
    const [field = '', direction] = String(this.viewState.filters.get('order_by') ?? '').split(':');
    if (list?.collection && field) {
      list.collection.orderBy = { field, direction: direction === 'desc' ? 'desc' : 'asc' };
    }
    return super.loadData(options);
  }

  // The toolbar

  override updateFiltersViewState(state: Partial<DashletState>): void {
    super.updateFiltersViewState(state);
    const query = state.filters?.query;
    if (query) this.viewState.filters.set({ query });
  }

  /** The search is saved with the other filters, so it has to be visible when the user returns. */
  override renderDashletOptions(): void {
    super.renderDashletOptions();
    const query = this.viewState.filters.get('query');
    if (query) this.searchBox?.restoreSearch(String(query));
  }

  override getFilterFields(): ViewField[] {
    const field = membersOf(this.settings.order_by);
    const { options } = field;
    // The settings name a list of texts instead of holding the choices. Its first key becomes the
    // default, and a text such as "All {{module}}" gets the plural name of the module.
    const texts = typeof options === 'string' ? app.lang.getAppListStrings(options) : {};
    const module = app.lang.getModuleName(MODULE, { plural: true });
    const [first] = Object.keys(texts);
    return [
      {
        ...field,
        default: first,
        options: mapValues(texts, (text) => text.replaceAll('{{module}}', module)),
      },
    ];
  }

  /** Changes a filter, saves it and reloads the list. */
  override onSearch(query: string): void {
    this.viewState.filters.set({ query });
    this.searchBox?.hideProgress();
  }

  // Line items

  async onTogglePliList({ currentTarget }: JQuery.ClickEvent): Promise<void> {
    const entry: HTMLElement | null = currentTarget.closest('.purchase-history-item');
    const place = entry?.querySelector('.pli-list');
    const [list] = this.getViews();
    if (!entry || !place || !(list instanceof InnerListView)) return;
    const { id = '' } = entry.dataset;
    const { parentModel, dashboardId } = this.options;
    // `toggle` returns whether the class is now present, so the state that screen readers announce
    // can't differ from the visible one.
    currentTarget.ariaExpanded = String(entry.classList.toggle('is-toggled'));
    // Line items are loaded on the first expansion only. Later clicks find the view in place and
    // just show or hide it.
    if (!place.hasChildNodes()) {
      const items = app.view.createView({
        name: ExpandedPurchaseView,
        purchaseId: id,
        route: this.routePrefix,
        defRouting: {
          parentModule: parentModel?.module,
          parentModelId: parentModel?.id,
          dashboardId,
          dashletId: this.meta.id,
        },
      });
      // An entry that was rendered again is empty, although the map still holds the view of its
      // earlier element. That view is disposed of before the new one takes its key.
      this.#items.get(id)?.dispose();
      this.#items.set(id, items);
      place.append(items.el);
      await items.loadData();
    }
    // Expanding or collapsing changes the height of the entry. After a first expansion, this waits
    // for the line items, so that their height counts too.
    list.reflowScroller();
  }

  protected override _dispose(): void {
    for (const items of this.#items.values()) items.dispose();
    super._dispose();
  }
}
