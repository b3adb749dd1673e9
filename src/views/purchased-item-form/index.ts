import type { Area } from '../../ui/areas/area';
import { PurchasedLineItemsEditView } from './purchased-line-items-edit-view';

const purchasedItemForm: Area = {
  views: [{ baseType: 'edit', module: 'PurchasedLineItems', cmp: PurchasedLineItemsEditView }],
};
export default purchasedItemForm;
