import type { BeanCollection } from '../../framework/records/bean-collection';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'purchase-history-pli-view': typeof PurchasedItemsView;
  }
}

/** The dashlet that shows a purchase, for extensions that open records on top of it. */
export interface DashletPlace {
  parentModule?: string;
  parentModelId?: string;
  dashboardId?: string;
  dashletId: string;
}

export interface PurchasedItemsOptions extends TarvoViewOptions {
  /** The URL of the dashlet. The line items open on top of it. */
  route: string;
  defRouting: DashletPlace;
  contextMenuOnSwipeDisabled: boolean;
}

/** The loaded line items of a purchase. */
export class PurchasedItemsView extends TarvoView {
  declare options: PurchasedItemsOptions;
  declare collection: BeanCollection;
  override template = 'purchased-items';
}
