import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'purchase-history-pli-view': typeof PurchasedItemsView;
  }
}

export interface PurchasedItemsOptions extends TarvoViewOptions {
  purchaseId: string;
  /** The URL of the dashlet. The line items open on top of it. */
  route: string;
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

/** The line items of a purchase, latest first. */
export class PurchasedItemsView extends TarvoView {
  declare options: PurchasedItemsOptions;
  override template = 'purchased-items';
  override className = 'purchased-items';
  items: TarvoBean[] = [];
  state: 'loading' | 'failed' | 'loaded' = 'loading';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .purchased-items__retry': () => this.loadData(), ...own });
  }

  override async loadData(): Promise<void> {
    const { purchaseId } = this.options;
    const items = app.data.createBeanCollection(MODULE);
    items.offlineReadDisabled = true;
    items.orderBy = { field: 'service_end_date', direction: 'desc' };
    this.#enter('loading');
    await new Promise<void>((resolve) => {
      items.fetch({
        fields: FIELDS,
        filter: [{ purchase_id: { $equals: purchaseId } }],
        limit: app.config.fetchLimit.maxPageSize,
        message: null,
        complete: () => resolve(),
      });
    });
    if (this.disposed) return;
    this.items = items.models;
    this.#enter(items.dataFetched ? 'loaded' : 'failed');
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
}
