import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';
import { type DashletPlace, PurchasedItemsView } from './purchased-items-view';

export interface ExpandedPurchaseOptions extends TarvoViewOptions {
  purchaseId: string;
  /** The URL of the dashlet. The line items open on top of it. */
  route: string;
  defRouting: DashletPlace;
}

const MODULE = 'PurchasedLineItems';
const FIELDS = [
  'id',
  'name',
  'service_start_date',
  'service_end_date',
  'quantity',
  'total_amount',
  'currency_id',
  'base_rate',
];

/** Loads the line items of a purchase, latest first, and then shows the view for them. */
export class ExpandedPurchaseView extends TarvoView {
  declare options: ExpandedPurchaseOptions;
  override template = 'expanded-purchase';
  override className = 'expanded-purchase';
  state: 'loading' | 'failed' | 'loaded' = 'loading';
  #items?: TarvoView;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .expanded-purchase__retry': () => this.loadData(), ...own });
  }

  override async loadData(): Promise<void> {
    const { purchaseId, route, defRouting } = this.options;
    const collection = app.data.createBeanCollection(MODULE);
    collection.offlineReadDisabled = true;
    collection.orderBy = { field: 'service_end_date', direction: 'desc' };
    this.#enter('loading');
    await new Promise<void>((resolve) => {
      collection.fetch({
        fields: FIELDS,
        filter: [{ purchase_id: { $equals: purchaseId } }],
        limit: app.config.fetchLimit.maxPageSize,
        message: null,
        complete: () => resolve(),
      });
    });
    if (this.disposed) return;
    this.#enter(collection.dataFetched ? 'loaded' : 'failed');
    if (this.hasFailed) return;
    const model = app.data.createBean(MODULE);
    this.#items = app.view.createView({
      name: app.componentRegistry.getViewClass('purchase-history-pli-view') ?? PurchasedItemsView,
      module: MODULE,
      collection,
      context: new Context({ module: MODULE, collection, fields: FIELDS, model, skipFetch: true }),
      contextMenuOnSwipeDisabled: true,
      route,
      defRouting,
    });
    this.$el.append(this.#items.el);
    this.#items.render();
  }

  #enter(state: typeof this.state): void {
    this.state = state;
    this.render();
  }

  get isLoading(): boolean {
    return this.state === 'loading';
  }

  get hasFailed(): boolean {
    return this.state === 'failed';
  }

  protected override _dispose(): void {
    this.#items?.dispose();
    super._dispose();
  }
}
