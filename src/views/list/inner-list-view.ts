import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { Initiator, NavigationTarget } from '../../app/screens/navigation-target';
import type { ScreenOptions } from '../../app/screens/screen-options';
import { buildRoute, type RouteWishes } from '../../app/utils/routes';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldDefinition, Relationship } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SetOptions } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ContextMenuView, MenuOwner } from '../../ui/context-menu/context-menu-view';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { pullToRefreshScroller } from '../../ui/scrolling/pull-to-refresh-scroller';
import { CurrentRecord } from './current-record';
import { deferItems, showDeferredItem } from './defer-items';
import { type ItemListOptions, ItemListView } from './item-list-view';
import { MultiSelectMode } from './multi-select-mode';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'inner-list': typeof InnerListView;
  }
}

export interface InnerListOptions extends ItemListOptions {
  /** Place whose record actions the items offer. */
  contextMenuType?: string;
  /** The actions to offer in place of all others. */
  contextMenuActions?: RecordAction[];
  /** Takes the place of opening the record. */
  onItemClick?: (record: TarvoBean | undefined, event: JQuery.TriggeredEvent) => unknown;
  buildRecordRoute?: (target: RouteTarget) => string;
  /** The list stands beside the record that is open. */
  isRootScreen?: boolean;
}

interface RouteTarget {
  model: TarvoBean;
  hash: RouteWishes;
}

/** The scrolling list of records that every list of the app is built on. */
export class InnerListView extends ItemListView implements MenuOwner {
  declare options: InnerListOptions;
  override _stringType = 'list';
  override className = 'view__list';
  override navigationName?: Initiator = NavigationInitiator.LIST;
  ptrContainerClass = 'view__list-ptr-container';
  isPtrEnabled = true;

  contextMenu?: ContextMenuView;
  contextMenuType?: string;
  contextMenuActions?: RecordAction[];

  // The link, in a list of related records
  relationship: Relationship | null = null;
  relateFields: FieldDefinition[] = [];
  /** Records can leave the list without being deleted. */
  unlinkVisible = false;

  readonly #multiSelect = new MultiSelectMode(this);
  #currentRecord?: CurrentRecord;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .list-item': this.onItemElementClick,
      'click .grip': this.onGripClick,
      'click .menu-container': (event: JQuery.ClickEvent) => event.stopPropagation(),
      'click .list-item__multi-select': this.onMultiSelectClick,
      'longTap .list-item': this.onItemLongTap,
      contentvisibilityautostatechange: showDeferredItem,
      ...own,
    });
  }

  override initialize(options: InnerListOptions): void {
    super.initialize(options);
    this.contextMenuType = options.contextMenuType;
    this.contextMenuActions = options.contextMenuActions;
    this.#readLink();
    this.#currentRecord = new CurrentRecord(this);
    if (!this.contextMenuDisabled) this.#createContextMenu();
    if (this.isPtrEnabled) pullToRefreshScroller({ view: this, loadTopHandler: () => this.onReachTop() });
  }

  #readLink(): void {
    const { link, parentModule } = this.context.attributes;
    if (!link || !parentModule) return;
    this.relationship = app.relationshipUtils.getRelationship(parentModule, link) ?? null;
    this.relateFields = app.data.getRelateFields(parentModule, link);
    const isRequired = this.relateFields.some((field) => field.required);
    this.unlinkVisible = !isRequired && app.tarvo.canUnlinkRelated(parentModule, link);
  }

  #createContextMenu(): void {
    const name = app.componentRegistry.getViewClass('context-menu');
    if (name) this.contextMenu = app.view.createView({ name, parentView: this, context: this.context });
  }

  // On the screen

  /** A list has no one-shot step before it is drawn. */
  override onBeforeRender(): void {
    this.hideContextMenu();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#multiSelect.mark();
    this.#currentRecord?.mark();
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.contextMenu?.addTouchEvents();
  }

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    deferItems(this.el);
  }

  override onHeaderClick(): void {
    this.scrollTo(0, 0, true);
  }

  scrollTo(x: number, y: number, isAnimated?: boolean): void {
    this.scroll?.scrollTo(x, y, isAnimated);
  }

  selectCurrentRecord(screen: ScreenOptions): void {
    this.#currentRecord?.select(screen);
  }

  protected override _dispose(): void {
    this.#multiSelect.toggle();
    this.contextMenu?.dispose();
    super._dispose();
  }

  // Opening a record

  #getRecordOf({ currentTarget }: JQuery.TriggeredEvent): TarvoBean | undefined {
    return this.getModel(currentTarget.closest('[data-id]')?.getAttribute('data-id') ?? '');
  }

  onItemElementClick(event: JQuery.ClickEvent): unknown {
    if (event.isDefaultPrevented()) return undefined;
    this.hideContextMenu();
    this.trigger('list:item:clicked');
    return this.onItemClick(this.#getRecordOf(event), event);
  }

  onItemClick(record: TarvoBean | undefined, event: JQuery.TriggeredEvent): unknown {
    const { onItemClick } = this.options;
    if (onItemClick) return onItemClick(record, event);
    if (record && app.acl.hasAccessToModel('view', record)) {
      app.controller.navigate(this.getNavigationOptions(record));
    }
    return undefined;
  }

  getNavigationOptions(record: TarvoBean): NavigationTarget {
    const link = this.#getRouteLink(record);
    const url = this._buildRecordRoute({ model: record, hash: { link, appendRoot: true } });
    return { url, initiator: this.navigationName };
  }

  /** Archived e-mails stand among the others; one that belongs to no record is opened by itself. */
  #getRouteLink(record: TarvoBean): string | undefined {
    const link = this.context.get('link')?.replace('archived_emails', 'emails');
    const isAlone = link === 'emails' && !record.get('parent_id') && record.link?.bean.id;
    return isAlone ? undefined : link;
  }

  _buildRecordRoute(target: RouteTarget): string {
    return this.options.buildRecordRoute?.(target) ?? buildRoute(target.model, { hash: target.hash });
  }

  // Record actions

  hideContextMenu(): void {
    this.contextMenu?.hide();
  }

  closeContextMenu(): void {
    this.hideContextMenu();
  }

  override onDataSyncSuccess(target: unknown, answer: unknown, options?: SyncOptions): void {
    super.onDataSyncSuccess(target, answer, options);
    this.hideContextMenu();
  }

  _renderActionButtons(): void {
    this.contextMenu?._refresh();
  }

  /** There is no room for actions that can't be taken. */
  isActionVisible({ isVisible, isEnabled }: RecordAction): boolean {
    return Boolean(isVisible && isEnabled);
  }

  onGripClick(event: JQuery.ClickEvent): false {
    event.stopImmediatePropagation();
    return this.contextMenu?.onGripClick(event, this.#getRecordOf(event)) ?? false;
  }

  /** Deletes a record, or only its link to the one that the list belongs to, when the user confirms it. */
  async _deleteRecord(record: TarvoBean, isUnlink = false): Promise<void> {
    this.hideContextMenu();
    const question = isUnlink ? 'LBL_MOBILE_UNLINK_CONFIRM' : 'LBL_MOBILE_DELETE_CONFIRM';
    const text = app.lang.get(question, record.module);
    const title = getRecordName(record) || undefined;
    const action = app.lang.get(isUnlink ? 'LBL_UNLINK_BUTTON' : 'LBL_DELETE_BUTTON');
    const isConfirmed = await app.dialogs.showConfirm(text, { title, action, isDestructive: true });
    const error = (_record: TarvoBean, { status }: HttpError) => {
      // Somebody else was faster.
      if (status === 404) this.collection.removeOutdated(record);
    };
    // The item stays until the server has agreed.
    if (isConfirmed) record.destroy({ relate: isUnlink, wait: true, error });
  }

  /** Turns a mark of a record over. It turns back when the server doesn't take it. */
  onToggleFieldValue(record: TarvoBean, method: 'favorite' | 'follow', field: string): void {
    const value = record.get(field);
    const isSet = Boolean(Number(value ?? 0));
    record[method](!isSet, { error: () => record.set(field, value) });
    this.hideContextMenu();
  }

  // Several records at once

  onToggleMultiSelectMode(isOn: boolean, { collection }: { collection?: BeanCollection }): void {
    this.#multiSelect.toggle(isOn ? collection : undefined);
  }

  markMultiSelectedItems(): void {
    this.#multiSelect.mark();
  }

  selectAllVisible(): void {
    this.trigger('multiselect:add', this.collection);
  }

  onItemLongTap(event: JQuery.TriggeredEvent): void {
    if (!this.isMultiSelectAvailable || this.#multiSelect.isOn) return;
    event.preventDefault();
    this.trigger('multiselect:toggle', true, this.#getRecordOf(event));
    this.hideContextMenu();
  }

  onMultiSelectClick(event: JQuery.ClickEvent): false {
    const isSelected = this.#multiSelect.flip(this.$(event.currentTarget).closest('.list-item'));
    this.trigger(isSelected ? 'multiselect:add' : 'multiselect:remove', this.#getRecordOf(event));
    return false;
  }

  /** The records are about to be replaced. */
  onBeforePtr(): void {
    this.trigger('multiselect:toggle', false);
  }

  override onFieldsChanged(): void {
    this.trigger('multiselect:toggle', false);
    super.onFieldsChanged();
  }

  override onItemAdded(record: TarvoBean, collection?: BeanCollection, options?: SetOptions): void {
    super.onItemAdded(record, collection, options);
    this.#multiSelect.markNew(record);
  }
}
