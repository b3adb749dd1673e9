import { compact } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TarvoLayout } from '../../ui/layout/tarvo-layout';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { recordActionManager } from '../../ui/record-actions/record-action-manager';
import type { InnerListView } from './inner-list-view';
import type { MultiSelectPanelView } from './multi-select-panel-view';

/** Defines the actions for several selected records. */
export interface MultiSelectActions {
  getMultiSelectActions(list: InnerListView, selected: BeanCollection): RecordAction[];
}

declare module '../../framework/app' {
  interface Services {
    multiSelectActions: MultiSelectActions;
  }
}

/** The screen on which records are selected. */
interface SelectingScreen {
  module?: string;
  getCurrentList(): InnerListView | undefined;
  readonly multiSelectPanel: MultiSelectPanelView | undefined;
  readonly layout?: unknown;
}

/** The records that the user has selected in a list to run an action on all of them. */
export class MultiSelection {
  readonly #screen: SelectingScreen;
  #records?: BeanCollection;

  constructor(screen: SelectingScreen) {
    this.#screen = screen;
  }

  /** Selection mode is on. */
  get isOn(): boolean {
    return this.#records !== undefined;
  }

  /** Turns selection mode on with a first record, or turns it off and clears the selection. */
  toggle(isOn: boolean, record?: TarvoBean): void {
    if (isOn === this.isOn) return;
    const { module, multiSelectPanel, layout } = this.#screen;
    const collection = isOn ? app.data.createBeanCollection(module, compact([record])) : undefined;
    this.#records = collection;
    this.#screen.getCurrentList()?.onToggleMultiSelectMode(isOn, { collection });
    multiSelectPanel?.onToggleMultiSelectMode(isOn, { collection });
    // The button that has ended the mode is hidden now.
    if (!isOn && layout instanceof TarvoLayout) layout.takeFocus();
  }

  /** Selects a record or all records of the list. */
  add(added: TarvoBean | BeanCollection): void {
    if (!(added instanceof BeanCollection)) {
      this.#records?.add(added);
      return;
    }
    this.#records?.add(added.toJSON());
    this.#screen.getCurrentList()?.markMultiSelectedItems();
  }

  remove(record: TarvoBean | string): void {
    this.#records?.remove(record);
    if (!this.#records?.length) this.toggle(false);
  }

  /** Shows the actions for the selected records. */
  async offerActions(): Promise<void> {
    const list = this.#screen.getCurrentList();
    const selected = this.#records;
    if (!list || !selected) return;
    if (isOnline() && list.getUnloadedSelection().length) {
      const area = await app.areas.loadForUser('manyRecords');
      if (!(await area?.dropOutdated(list))) return;
      if (!selected.length) {
        const messages = app.lang.get('LBL_MOBILE_SELECTION_GONE');
        app.alert.show('selection_gone', { level: 'warning', messages, autoClose: true });
      }
      if (selected !== this.#records) return;
    }
    const actions = app.multiSelectActions.getMultiSelectActions(list, selected);
    const labels = actions.map(({ label = '' }) => app.lang.get(label, this.#screen.module));
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_SELECT_ACTION_LABEL'),
      onSelectCb: (index) => recordActionManager.callAction(actions[index], list, selected, { actions }),
    });
  }
}
