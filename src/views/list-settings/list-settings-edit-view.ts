import { isEqual, omit, times } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { Drag } from '../../ui/touch/drag';
import type { GestureStart } from '../../ui/touch/gestures';
import { SettingsGuard } from '../drafts/settings-guard';
import { type ListLayout, PANELS_KEYS, type PanelKey } from '../list/list-layout';
import {
  type Arrangement,
  arrange,
  type FieldBadge,
  type FieldPlace,
  hasShownFields,
  moveField,
  POOL,
  swapFields,
  toLayout,
} from './layout-moves';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'list-settings-edit': typeof ListSettingsEditView;
  }
}

export interface ListSettingsOptions extends TarvoViewOptions {
  /** The list view whose items are being arranged. */
  listViewMetaRef?: string;
}

/** A row for the template. */
interface BuilderRow {
  panel: PanelKey;
  index: number;
  fields: FieldBadge[];
  /** The row is full, so its fields can only be swapped. */
  isFull: boolean;
}

/** Fields that are dropped here are removed from the items. */
const OUTSIDE = '.area--remove-field, .box-available__scroll';
const DROP_TARGETS = `${OUTSIDE}, .area--badge, .area--new-item, .area--new-item-between`;
const FILTER_DELAY = 200;
/** Elements whose scroll position is kept when the screen is redrawn. */
const SCROLLERS = ['.area--draggable', '.horizontal-scroll', '.box-available__scroll'];

/** The screen on which the user arranges the fields of list items by dragging them. */
export class ListSettingsEditView extends StaticView {
  declare options: ListSettingsOptions;
  override _stringType = 'list-settings-edit';
  override template = 'list-settings-edit';
  override className = 'view__list-settings';
  listViewMetaRef = 'list';
  /** The default layout applies, and will follow changes of the server's list view. */
  isStudioConfig = false;
  filterText = '';
  #arrangement!: Arrangement;
  /** How the fields are arranged in the lists. */
  #stored!: Arrangement;
  readonly #guard = new SettingsGuard(this, () => {
    const [present, stored] = [this.#arrangement, this.#stored].map((each) => toLayout(each, true));
    return !isEqual(present, stored);
  });
  #drag?: Drag;
  #filterTimer = 0;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'longTap .badge-draggable': this.#onLongTap,
      contextmenu: (event) => event.preventDefault(),
      // Otherwise the browser would scroll when the finger moves.
      touchmove: (event) => this.#drag && event.preventDefault(),
      'input .box-search__input': this.#onFilterInput,
      'click .box-search__clear': () => this.#filter(''),
      'submit form': () => this.$('.box-search__input').trigger('blur'),
      'click .btn-revert': this.#restore,
      ...own,
    });
  }

  override initialize(options: ListSettingsOptions): void {
    super.initialize(options);
    const { listViewMetaRef = this.context.get('listViewMetaRef') } = options;
    this.listViewMetaRef = String(listViewMetaRef ?? 'list');
    this.#stored = this.#arrange(app.listLayouts.getListConfig(this.module ?? '', this.listViewMetaRef));
    this.#arrangement = this.#stored;
  }

  /** Arranges the fields like this layout, or like the default one from the server's list view. */
  #arrange(layout?: ListLayout): Arrangement {
    const { module = '', listViewMetaRef: view } = this;
    const { layouts } = app.listLayouts.generateListConfig(module);
    const { fieldsOrdered } = app.listLayouts.getFields(module, view);
    const badges = fieldsOrdered.map(({ name, label }) => {
      const text = label || app.metadata.getField({ module, name })?.vname || name;
      return { name, label: app.lang.get(text, module) };
    });
    return arrange(layout ?? layouts[view] ?? { panels: [] }, badges);
  }

  // What the template shows

  get mainRows(): BuilderRow[] {
    return this.#getRows(PANELS_KEYS.main);
  }

  get sidebarRows(): BuilderRow[] {
    return this.#getRows(PANELS_KEYS.sidebar);
  }

  /** Adds an empty row, as long as the panel isn't full. */
  #getRows(panel: PanelKey): BuilderRow[] {
    const rows = this.#arrangement[panel];
    const count = Math.min(rows.length + 1, app.listLayouts.getMaxRowsInPanel(panel));
    return times(Math.max(count, rows.length), (index) => {
      const fields = rows[index] ?? [];
      return { panel, index, fields, isFull: app.listLayouts.hasMaxFieldsInRow(panel, fields, index) };
    });
  }

  get pool(): FieldBadge[] {
    return this.#arrangement[PANELS_KEYS.available].flat();
  }

  get poolKey(): PanelKey {
    return PANELS_KEYS.available;
  }

  get explanation(): string {
    return app.lang.get('LBL_LIST_SETTINGS_TEXT', undefined, { moduleName: this.modulePlural });
  }

  protected override _render(): void {
    const places = SCROLLERS.map((selector) => {
      const { scrollLeft = 0, scrollTop = 0 } = this.$(selector).get(0) ?? {};
      return { selector, scrollLeft, scrollTop };
    });
    super._render();
    for (const { selector, ...place } of places) Object.assign(this.$(selector).get(0) ?? {}, place);
    this.#filter(this.filterText);
  }

  // Moving fields

  #onLongTap(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const badge: HTMLElement = event.currentTarget;
    const { detail } = event.originalEvent as CustomEvent<GestureStart>;
    this.#toggleScrollStrips();
    const isInPool = badge.dataset.builderType === PANELS_KEYS.available;
    this.#drag?.end();
    this.#drag = new Drag(this.el, badge, detail, {
      layer: '.area--clone',
      target: DROP_TARGETS,
      canDrop: (target) => target.parentElement !== badge && !(isInPool && target.matches(OUTSIDE)),
      strips: [
        { strip: '.area--auto-scroll--left', scroller: '.horizontal-scroll', left: -3 },
        { strip: '.area--auto-scroll--right', scroller: '.horizontal-scroll', left: 3 },
        { strip: '.area--auto-scroll-small--bottom', scroller: '.area--draggable', top: 5 },
        { strip: '.area--auto-scroll-small', scroller: '.area--draggable', top: -5 },
      ],
      activeClass: 'badge-draggable--active',
      hoveredClass: 'hovered',
      onDrop: (target) => {
        this.#drag = undefined;
        if (target) this.#drop(badge, target);
      },
    });
  }

  /** On a small screen, the whole editor scrolls, even while the user drags a field. */
  #toggleScrollStrips(): void {
    const { scrollHeight = 0, clientHeight = 0 } = this.$('.area--draggable').get(0) ?? {};
    this.$('.view-list-settings').toggleClass('view--small-screen', scrollHeight > clientHeight);
  }

  #drop(badge: HTMLElement, target: HTMLElement): void {
    const name = badge.dataset.name ?? '';
    const replaced = target.closest<HTMLElement>('.badge-draggable')?.dataset.name;
    if (replaced) this.#show(swapFields(this.#arrangement, name, replaced));
    else this.#show(moveField(this.#arrangement, name, readPlace(target)));
  }

  #show(arrangement: Arrangement, isStudioConfig = false): void {
    this.#arrangement = arrangement;
    this.isStudioConfig = isStudioConfig;
    this.render();
  }

  // The pool

  #onFilterInput({ currentTarget }: JQuery.TriggeredEvent): void {
    clearTimeout(this.#filterTimer);
    this.#filterTimer = window.setTimeout(() => this.#filter(currentTarget.value), FILTER_DELAY);
  }

  /** Only shows fields whose names contain the text. */
  #filter(text: string): void {
    this.filterText = text;
    const wanted = text.toLocaleLowerCase();
    const hidden = this.pool.filter(({ label }) => !label.toLocaleLowerCase().includes(wanted));
    const names = new Set(hidden.map(({ name }) => name));
    const $pool = this.$('.box-available__list');
    for (const badge of $pool.children('[data-name]').get()) {
      badge.classList.toggle('hide', names.has(badge.dataset.name ?? ''));
    }
    const isMissing = hidden.length > 0 && hidden.length === this.pool.length;
    this.$('.list-settings__no-matching').toggleClass('hide', !isMissing);
    const $input = this.$('.box-search__input');
    if ($input.val() !== text) $input.val(text);
  }

  async #restore(): Promise<void> {
    const question = app.lang.get('LBL_LIST_SETTINGS_RESTORE_CONFIRM');
    if (!(await app.dialogs.showConfirm(question)) || this.disposed) return;
    this.#show(this.#arrange(), true);
  }

  // Saving

  onBeforeLeave(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }

  onHeaderSaveClick(): boolean {
    if (hasShownFields(this.#arrangement)) this.#save();
    else {
      const messages = app.lang.get('LBL_LIST_SETTINGS_ERROR_EMPTY');
      app.alert.show('validation_error', { level: 'error', messages, autoClose: true });
    }
    return true;
  }

  #save(): void {
    const { module = '', listViewMetaRef } = this;
    const stored = omit(app.listLayouts.getListConfigs(module), '_hash');
    const layout = { ...stored[listViewMetaRef], ...toLayout(this.#arrangement, !this.isStudioConfig) };
    app.listLayouts.saveListConfig({ module, layouts: { ...stored, [listViewMetaRef]: layout } });
    this.#guard.isSettled = true;
    this.propagateComponentAction({ name: 'list:settings:save', options: { module } });
    app.controller.goBack();
    app.trigger('app:list:fields:changed');
  }

  protected override _dispose(): void {
    clearTimeout(this.#filterTimer);
    this.#drag?.end();
    super._dispose();
  }
}

/** The position of a drop zone. Anything outside the items belongs to the pool. */
function readPlace({ dataset }: HTMLElement): FieldPlace {
  const { builderType, rowIndex, index } = dataset;
  const panel = Object.values(PANELS_KEYS).find((key) => key === builderType);
  return panel ? { panel, row: Number(rowIndex), index: index ? Number(index) : undefined } : POOL;
}
