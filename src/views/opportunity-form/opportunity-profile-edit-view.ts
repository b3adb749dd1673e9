import { union, without } from 'lodash-es';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { EditView, type EditViewOptions } from '../edit/edit-view';
import { completeOpportunity } from './copied-opportunity';
import type { RliCollectionEditView } from './rli-collection-edit-view';

/** The link to the line items. A new opportunity is sent with them. */
export const LINE_ITEMS = 'revenuelineitems';

/** The form for the opportunity's own fields. */
export class OpportunityProfileEditView extends EditView {
  declare parts?: RliCollectionEditView;

  override _setDuplicateOptions(options: EditViewOptions): void {
    super._setDuplicateOptions(options);
    const { model, sourceModel } = options.context?.attributes ?? {};
    if (model && sourceModel instanceof TarvoBean) completeOpportunity(model, sourceModel);
  }

  /** Line items of an existing opportunity are saved one by one. */
  override _getChangedFields(): string[] {
    return without(super._getChangedFields(), LINE_ITEMS);
  }

  override async _saveRecord(fields: string[]): Promise<undefined> {
    const { model, parts } = this;
    if (!model?.isNew() || !parts) {
      await super._saveRecord(fields);
      return;
    }
    parts.sendAlong();
    await super._saveRecord(union(fields, [LINE_ITEMS]));
    // If the server already had the opportunity, it's unknown which line items it has.
    if (this.serverSync && !this._modelBackup) parts.noteStored();
  }
}
