import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { InnerListView } from '../list/inner-list-view';

export type MarkKind = 'checkbox' | 'radio';

/** A list in which a tap chooses a record. It says "selection:change" with the chosen ones. */
export class AssociateListView extends InnerListView {
  override contextMenuDisabled = true;
  override listItemDataProvider = 'list-item-associate';
  multiselect = false;
  /** The ids of the chosen records, in their order; client ids of those that have none. */
  _selections: string[] = [];

  getSelectedIds(): string[] {
    return this._selections;
  }

  getSelectedModels(): TarvoBean[] {
    return this._selections.flatMap((id) => this.collection.get(id) ?? []);
  }
}
