import { TarvoBean } from '../../framework/records/tarvo-bean';
import { EditView, type EditViewOptions } from '../edit/edit-view';
import { completeOpportunity } from './copied-opportunity';

/** The link to the line items. A new opportunity is sent with them. */
export const LINE_ITEMS = 'revenuelineitems';

/** The form for the opportunity's own fields. */
export class OpportunityProfileEditView extends EditView {
  override _setDuplicateOptions(options: EditViewOptions): void {
    super._setDuplicateOptions(options);
    const { model, sourceModel } = options.context?.attributes ?? {};
    if (model && sourceModel instanceof TarvoBean) completeOpportunity(model, sourceModel);
  }
}
