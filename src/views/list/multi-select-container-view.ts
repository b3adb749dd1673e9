import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { recordActionManager } from '../../ui/record-actions/record-action-manager';
import type { InnerListView } from './inner-list-view';
import { MultiSelectPanelView } from './multi-select-panel-view';

/** Knows what can be done with several records at once. */
export interface MultiSelectActions {
  getMultiSelectActions(list: InnerListView, selected: BeanCollection): RecordAction[];
}

declare module '../../framework/app' {
  interface Services {
    multiSelectActions?: MultiSelectActions;
  }
}

/** Lets the user select records of a list, and choose what happens to them. */
export abstract class MultiSelectContainerView extends ContainerView {
  /** The selected records, while the user selects some. */
  _selectedItems?: BeanCollection;

  abstract getCurrentList(): InnerListView | undefined;

  get #panel(): MultiSelectPanelView | undefined {
    return this.getViews().find((view) => view instanceof MultiSelectPanelView);
  }

  /** Starts with a record, or ends and forgets the selection. */
  toggleMultiSelect(isOn: boolean, record?: TarvoBean): void {
    if (isOn === Boolean(this._selectedItems)) return;
    const collection = isOn ? app.data.createBeanCollection(this.module, compact([record])) : undefined;
    this._selectedItems = collection;
    this.getCurrentList()?.onToggleMultiSelectMode(isOn, { collection });
    this.#panel?.onToggleMultiSelectMode(isOn, { collection });
  }

  disableMultiSelectMode(): void {
    this.toggleMultiSelect(false);
  }

  /** Selects a record, or all those of the list. */
  onAddToMultiSelect(added: TarvoBean | BeanCollection): void {
    if (!(added instanceof BeanCollection)) {
      this._selectedItems?.add(added);
      return;
    }
    this._selectedItems?.add(added.toJSON());
    this.getCurrentList()?.markMultiSelectedItems();
  }

  onRemoveFromMultiSelect(record: TarvoBean): void {
    this._selectedItems?.remove(record);
    if (!this._selectedItems?.length) this.disableMultiSelectMode();
  }

  /** Offers what can be done with the selected records. */
  openMultiSelectActionSheet(): void {
    const list = this.getCurrentList();
    const selected = this._selectedItems;
    if (!list || !selected) return;
    const actions = app.multiSelectActions?.getMultiSelectActions(list, selected) ?? [];
    const labels = actions.map(({ label = '' }) => app.lang.get(label, this.module));
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_SELECT_ACTION_LABEL'),
      onSelectCb: (index) => recordActionManager.callAction(actions[index], list, selected, { actions }),
    });
  }

  override handleBackButtonAction(): boolean {
    const isSelecting = Boolean(this._selectedItems);
    this.disableMultiSelectMode();
    return isSelecting;
  }
}
