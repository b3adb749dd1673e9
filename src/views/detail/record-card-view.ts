import { isEqual, once } from 'lodash-es';
import { buildRoute } from '../../app/utils/routes';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldDefinition, ViewField } from '../../framework/metadata/metadata-types';
import type { Bean } from '../../framework/records/bean';
import type { ContextMeta } from '../../framework/records/context-meta';
import { getRecordName } from '../../framework/records/record-names';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { recordActionManager } from '../../ui/record-actions/record-action-manager';
import { CellWriter } from '../list/item-data/cell-writer';
import { type FileFieldState, RecordView, type RecordViewOptions } from '../record/record-view';
import { CardFiles } from './card-files';
import { fitActionButtons } from './fit-action-buttons';
import { getHeadFields, getRecordHead, getTitleField, type RecordHead } from './record-head';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-card': typeof RecordCardView;
  }
}

interface RecordCardOptions extends RecordViewOptions {
  /** Options for the edit screen that this card opens. */
  getEditData?: () => Record<string, unknown>;
  /** Opens a different edit screen than the default one. */
  openEditScreen?: (data?: Record<string, unknown>) => void;
}

/** The top of a record's screen: its picture, name and most important actions. */
export class RecordCardView extends RecordView implements ActionView {
  declare options: RecordCardOptions;
  static #lastWidth?: number;

  override _stringType = 'record-card';
  override className = 'view__detail';
  modContextData: Record<string, ContextMeta | undefined> = {};
  addressFieldsGroups: ContextMeta['addressFieldsGroups'] = {};
  /** The field with a person's picture. */
  avatarField?: FieldDefinition;
  /** The visible actions and the width of their buttons. */
  actionBtns: RecordAction[] = [];
  /** The card's content. Undefined until at least the name is known. */
  head?: RecordHead;
  readonly #cells = new CellWriter(this);
  readonly #files = new CardFiles(this);
  readonly #getHeadFields = once(() => getHeadFields(this.module ?? ''));
  /** The markup of the visible buttons. */
  #buttons = '';
  /**
   * The width as reported by the browser: reading it would force a layout. Until then, the last card's width is used. Only
   * the first card reads that of the page.
   */
  #width = RecordCardView.#lastWidth ?? window.innerWidth;
  readonly #sizes = new ResizeObserver(([card]) => {
    const width = card?.contentRect.width;
    // A card that was removed from the page has no width.
    if (!width) return;
    RecordCardView.#lastWidth = width;
    if (width === this.#width) return;
    this.#width = width;
    this.#fitActionButtons();
  });

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .box__record-actions .context-menu__item:not(.disabled)': this.onActionBtnClick,
      'click .box_detail__title': this._onTitleClick,
      ...own,
    });
  }

  override initialize(options: RecordViewOptions): void {
    const { module = '' } = options;
    options.meta ??= { ...app.metadata.getView(module, 'detail'), action: 'detail' };
    this.modContextData = app.contextMetaManager.getContextMeta('detail');
    this.addressFieldsGroups = this.modContextData[module]?.addressFieldsGroups ?? {};
    this.avatarField = this.modContextData[module]?.avatarField;
    super.initialize(options);
    this.#sizes.observe(this.el);
  }

  override getDataView(): string {
    return 'detail';
  }

  override getContextFields(): string[] {
    const fields = [getTitleField(this.module ?? ''), ...this.#getHeadFields()];
    const names = fields.flatMap((field) => field?.name ?? []);
    return [...(super.getContextFields() ?? []), ...names];
  }

  // Picture and name

  #readHead(): RecordHead | undefined {
    return this.model && getRecordHead(this.model, this.#getHeadFields(), this.#cells);
  }

  override bindDataChange(): void {
    if (!this.model) return;
    this.listenTo(this.model, 'change', this.#showChange);
    // Show the card even if the request fails.
    this.listenTo(this.model, 'sync data:sync:error', () => this.head ?? this.#showChange());
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const isKnown = this._rendered || (this.model && getRecordName(this.model));
    this.head = isKnown ? this.#readHead() : undefined;
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#buttons = '';
    if (this.head) this._renderActionButtons();
    else this.#reserveActionButtons();
  }

  /** Leaves room for the buttons, so that the screen below them doesn't move when the record has loaded. */
  #reserveActionButtons(): void {
    this.$('.box__record-actions').toggleClass('coming', this._getAvailableActions().length > 0);
  }

  /** The picture may not have been available before. */
  override onAfterShow(): void {
    super.onAfterShow();
    this.#files.offerUnsent();
    for (const field of this.fields.values()) if (field.cacheDisabled) field.render();
  }

  override onFieldStatesChange(record: Bean, names: string[]): void {
    super.onFieldStatesChange(record, names);
    this.#showChange();
  }

  #showChange(): void {
    if (!this._rendered) return;
    this.#renderHead();
    this._renderActionButtons();
  }

  #renderHead(): void {
    const head = this.#readHead();
    // A record from a list already has all these values.
    if (isEqual(head, this.head)) return;
    this.head = head;
    this.$('.bizcard__head').html(app.template.render('record-card-head', head));
  }

  _onTitleClick(): void {
    if (this.model?.hasEditAccess()) this._openEditView();
  }

  _openEditView({ data }: { data?: Record<string, unknown> } = {}): void {
    if (!this.model) return;
    const { getEditData, openEditScreen } = this.options;
    const editData = getEditData ? { ...getEditData(), ...data } : data;
    if (openEditScreen) {
      openEditScreen(editData);
      return;
    }
    const hash = { action: 'edit', link: this.context.get('link'), appendRoot: true };
    app.controller.navigate(buildRoute(this.model, { hash }), { data: editData });
  }

  // Actions

  _getAvailableActions(maxCount?: number): RecordAction[] {
    const { model } = this;
    return recordActionManager.getRecordActions({ view: this, model, type: 'toolbar', maxCount });
  }

  isActionVisible(action: RecordAction): boolean {
    return Boolean(action.isVisible);
  }

  /** Renders the buttons, or none if all actions are disabled. */
  _renderActionButtons(): void {
    this.actionBtns = this._getAvailableActions().map((action) => ({
      ...action,
      label: app.lang.get(action.label ?? '', this.module),
    }));
    const isOfUse = this.actionBtns.some(({ isEnabled }) => isEnabled);
    this.el.classList.toggle('view__detail_noactions', !isOfUse);
    const buttons = isOfUse ? app.template.render('record-actions', this.actionBtns) : '';
    // Most changes of the record don't affect the buttons. Don't redraw them then, so that they keep the focus.
    if (buttons === this.#buttons) return;
    this.#buttons = buttons;
    this.$('.box__record-actions').html(buttons);
    this.#fitActionButtons();
  }

  #fitActionButtons(): void {
    const width = fitActionButtons(this.actionBtns.length, this.#width);
    this.el.style.setProperty('--action-width', `${width}px`);
  }

  onActionBtnClick(event: JQuery.ClickEvent): void {
    const name = event.currentTarget.getAttribute('action');
    const action = this.actionBtns.find((each) => each.name === name);
    recordActionManager.callAction(action, this, this.model, event);
  }

  // Files

  /** This screen has no Save button, so a new picture is saved at once. */
  override _onFileFieldChange(field: ViewField, data: unknown, state: FileFieldState): void {
    this.#files.take(field, data, state);
  }

  protected override _dispose(): void {
    this.#sizes.disconnect();
    super._dispose();
  }
}
