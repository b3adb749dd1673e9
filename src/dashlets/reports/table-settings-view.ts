import { isEqual, sortBy } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import type { ScreenData, TarvoViewOptions } from '../../ui/tarvo-view';
import { DragAndDropReorder } from '../../ui/touch/drag-and-drop-reorder';
import { SettingsGuard } from '../../views/drafts/settings-guard';
import type { Column } from './report-table-data';
import { tableSettingsStore } from './table-settings-store';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'table-settings': typeof TableSettingsView;
  }
}

export interface TableSettingsChange {
  /** Restores the original sort order of the rows. */
  isReset?: boolean;
}

export interface TableSettingsData {
  /** The columns in their order. */
  columns: Column[];
  dashletId: string;
  onChange(change: TableSettingsChange): void;
}

interface TableSettingsOptions extends TarvoViewOptions {
  data: ScreenData & TableSettingsData;
}

/** The screen on which the user selects and reorders the columns of a report's table. */
export class TableSettingsView extends StaticView {
  declare options: TableSettingsOptions;
  override _stringType = 'table-settings';
  override template = 'table-settings';
  override className = 'view__table-settings';
  columns: Column[] = [];
  /** The first column stays in place when the user scrolls the table sideways. */
  isFirstFrozen = false;
  #before: Column[] = [];
  readonly #guard = new SettingsGuard(this, () => !isEqual(this.#freeze(), this.#before));
  readonly #reorder = new DragAndDropReorder<Column>({
    view: this,
    getItems: () => this.columns,
    item: 'settings-option--draggable',
    clone: 'area--clone',
    scroll: 'table-settings__list',
    toggleScrollAreas: true,
  });

  override events(own?: DomEvents): DomEvents {
    return super.events({
      ...this.#reorder.events,
      'change .freezed-first': ({ currentTarget }) => {
        this.isFirstFrozen = currentTarget.checked;
      },
      'change .visibility-switch': ({ currentTarget }) => {
        const column = this.columns[Number(currentTarget.dataset.index)];
        if (column) column.isHidden = !currentTarget.checked;
      },
      'click .table-settings__reset': () => this.#end({ isReset: true }),
      contextmenu: (event) => event.preventDefault(),
      ...own,
    });
  }

  override initialize(options: TableSettingsOptions): void {
    super.initialize(options);
    this.columns = sortBy(structuredClone(options.data.columns), ({ isFreezed }) => !isFreezed);
    this.isFirstFrozen = Boolean(this.columns[0]?.isFreezed);
    this.#before = this.#freeze();
  }

  onItemsOrderChanged(columns: Column[]): void {
    this.columns = columns;
  }

  #freeze(first = this.columns[0]): Column[] {
    return this.columns.map((column) => ({
      ...column,
      isFreezed: this.isFirstFrozen && column === first,
    }));
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }

  onHeaderSaveClick(): boolean {
    if (this.columns.every(({ isHidden }) => isHidden)) {
      const messages = app.lang.get('LBL_TABLE_SETTINGS_NO_COL');
      app.alert.show('report-no-columns', { level: 'error', messages, autoClose: true });
      return true;
    }
    const first = this.columns.find(({ isHidden }) => !isHidden);
    tableSettingsStore.save(this.#freeze(first), this.options.data.dashletId);
    this.#end({});
    return true;
  }

  #end(change: TableSettingsChange): void {
    this.#guard.isSettled = true;
    this.options.data.onChange(change);
    app.controller.goBack();
  }
}
