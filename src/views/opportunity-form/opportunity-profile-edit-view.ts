import { union, without } from 'lodash-es';
import { EditView } from '../edit/edit-view';
import type { RliCollectionEditView } from './rli-collection-edit-view';

/** The link to the line items. A new opportunity brings them along. */
export const LINE_ITEMS = 'revenuelineitems';

/** The form of an opportunity's own fields. */
export class OpportunityProfileEditView extends EditView {
  declare parts?: RliCollectionEditView;

  /** A stored opportunity gets its line items one by one. */
  override _getChangedFields(): string[] {
    return without(super._getChangedFields(), LINE_ITEMS);
  }

  override async _saveRecord(fields: string[]): Promise<undefined> {
    const { model, parts } = this;
    if (!model?.isNew() || !parts) {
      await super._saveRecord(fields);
      return;
    }
    model.set(LINE_ITEMS, { create: parts.describeItems() });
    await super._saveRecord(union(fields, [LINE_ITEMS]));
    // Where the server had the opportunity already, nobody knows which line items it has.
    if (this.serverSync && !this._modelBackup) parts.noteStored();
  }
}
