import $ from 'jquery';
import type { HeaderButton, HeaderConfig } from '../../app/screens/header-config';
import type { ScreenComponent, ScreenHeader } from '../../app/screens/screen-layout';
import { getOfflineStatusClass, isOnline } from '../../app/utils/connection';
import { isDirectionLTR } from '../../app/utils/page';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ComponentAction } from '../component-actions';
import { keepFocus } from '../keep-focus';
import type { RightMenuView } from '../right-menu/right-menu-view';
import { StaticView } from '../static-view';
import type { TarvoView, TarvoViewOptions } from '../tarvo-view';
import { updateOfflineIcons } from './offline-status';

declare module '../component-registry' {
  interface ViewTypes {
    header: typeof HeaderView;
  }
}

export interface HeaderOptions extends TarvoViewOptions {
  config?: HeaderConfig;
  /** The main view of the screen. */
  parentView?: ScreenComponent;
  /** Variant of the screen, such as "relationships". */
  viewSubType?: string;
}

/** Maps elements to the action that a tap requests. */
const TAPS = {
  '.header-title': 'header:click',
  '.backBtn': 'header:cancel:click',
  '.searchBtn': 'header:search:click',
  '.dashHomeBtn': 'header:dashboard:home:click',
  '.header__btn--save:not(.disabled)': 'header:save:click',
  '.header__btn--cancel:not(.disabled)': 'header:cancel:click',
} as const;

/** The buttons that can be shown and hidden by name. */
const BUTTONS: Record<string, string> = {
  back: '.backBtn',
  mainMenu: '.menuBtn',
  search: '.searchBtn',
  save: '.header__btn--save, .header__save-container',
  cancel: '.header__btn--cancel',
  caret: '.header__btn--caret',
  dashHome: '.dashHomeBtn',
};

/** The bar at the top of a screen, with the title and buttons for navigation and actions. */
export class HeaderView extends StaticView implements ScreenHeader {
  declare options: HeaderOptions;
  override _stringType = 'header';
  override className = 'view__header box__header';
  rightMenu?: RightMenuView;
  /** A view has blocked saving for now. */
  _saveBtnDisabled = false;
  #config: HeaderConfig = {};
  #isRefused = false;

  static getBaseButtonNames(): HeaderButton[] {
    return ['back', 'rightMenu', 'search', 'mainMenu', 'cancel', 'save'];
  }

  override initialize(options: HeaderOptions): void {
    super.initialize(options);
    this.#config = { ...options.config };
  }

  override events(own?: DomEvents): DomEvents {
    const taps = Object.entries(TAPS).map(([selector, name]) => [
      `click ${selector}`,
      () => this.sendAction({ name }),
    ]);
    return super.events({
      ...Object.fromEntries(taps),
      'click .menuBtn': this.onMenuClick,
      'click .create-entity': this.onAddClicked,
      swipeLeft: this.onSwipe,
      swipeRight: this.onSwipe,
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:status:update': () => {
        updateOfflineIcons(this.$el);
        this.handleOfflineDependentActions();
      },
    };
  }

  /** The header doesn't offer actions for records that the user can't see. */
  override bindDataChange(): void {
    if (!this.model) return;
    this.listenTo(this.model, 'data:sync:error', (_method, _options, error: unknown) => {
      this.#isRefused =
        error instanceof HttpError && (Boolean(error.isNotStored) || app.error.isAccessError(error));
      this.handleOfflineDependentActions();
    });
    this.listenTo(this.model, 'sync', () => {
      if (!this.#isRefused) return;
      this.#isRefused = false;
      this.handleOfflineDependentActions();
    });
  }

  protected sendAction(action: ComponentAction): void {
    app.alert.dismissAlerts();
    this.propagateComponentAction(action);
  }

  // Content

  override get config(): HeaderConfig {
    return this.#config;
  }

  /** Merges settings into the current ones, or replaces them. */
  setConfig(config: HeaderConfig, { isMerge = true }: { isMerge?: boolean } = {}): void {
    this.#config = isMerge ? { ...this.#config, ...config } : config;
    this.#renderAgain();
  }

  setTitle(text: string): void {
    this.#config.title = text;
    this.#setText('.header-title', text);
  }

  setSubtitle(text: string): void {
    this.#config.subtitle = text;
    this.#setText('.header-subtitle', text);
  }

  /** Every server response sets the titles, usually to the same text. Skip those to avoid a new layout. */
  #setText(selector: string, text: string): void {
    const $place = this.$(selector);
    if ($place.text() !== text) $place.text(text);
  }

  /** Shows and hides buttons by name: back, mainMenu, search, save, cancel, caret, dashHome. */
  setButtonVisible(buttons: Record<string, boolean>): void {
    for (const [name, isVisible] of Object.entries(buttons)) {
      this.$(BUTTONS[name] ?? '').toggleClass('hide', !isVisible);
    }
  }

  setSaveBtnState({ enabled = false }: { enabled?: boolean } = {}): void {
    this._saveBtnDisabled = !enabled;
    this.enableButton('save', enabled);
  }

  protected enableButton(name: 'save' | 'cancel', isEnabled: boolean): void {
    this.$(`.header__btn--${name}`)
      .toggleClass('disabled', !isEnabled)
      .attr('aria-disabled', `${!isEnabled}`);
  }

  setSaveBtnLabel(labelKey: string): void {
    this.#config.saveLabel = labelKey;
    this.$('.header__btn--save').text(this.saveLabel);
  }

  get saveLabel(): string {
    return app.lang.get(this.#config.saveLabel || 'LBL_SAVE_BUTTON_LABEL');
  }

  get cancelLabel(): string {
    return app.lang.get(this.#config.cancelLabel || 'LBL_CANCEL_BUTTON_LABEL');
  }

  get offlineStatusClass(): string {
    return getOfflineStatusClass();
  }

  /** Renders again, and keeps the focus on the focused button. */
  #renderAgain(): void {
    if (this._rendered) keepFocus(this.$el, () => this.render());
  }

  // The right menu

  /** The button at the end runs the only available action, or opens a menu. */
  get createIcon(): string {
    return this.rightMenu?.quickAction?.iconKey ?? 'header.overflow';
  }

  get createLabel(): string {
    return app.lang.get(this.rightMenu?.quickAction?.label ?? 'LBL_MOBILE_ACTIONS');
  }

  setQuickActionIcon(iconKey: string): void {
    const { quickAction } = this.rightMenu ?? {};
    if (!quickAction) return;
    quickAction.iconKey = iconKey;
    this.#renderAgain();
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    if (!this.#config.rightMenu) this.disposeRightMenu();
    else if (this.model) this.rightMenu ??= this.#createRightMenu(this.model);
    // Detach the menu before rendering, or it loses its events.
    this.rightMenu?.$el.detach();
  }

  #createRightMenu(model: TarvoBean): RightMenuView | undefined {
    const name = app.componentRegistry.getViewClass('right-menu');
    const { context, module } = this;
    // Every view of a screen extends TarvoView.
    const parentView = this.options.parentView as TarvoView | undefined;
    const { viewSubType } = this.options;
    const options = { context, module, model, parentView, viewSubType, headerRef: this };
    return name && app.view.createView({ name, ...options });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.enableButton('save', !this._saveBtnDisabled);
    this.#placeRightMenu();
  }

  override onAfterShow(): void {
    super.onAfterShow();
    // The status may have changed while another screen was shown.
    updateOfflineIcons(this.$el);
    this.#placeRightMenu();
  }

  /** On a phone all headers put their menus in the same element. */
  #placeRightMenu(): void {
    const { rightMenu } = this;
    const [place] = app.isTablet ? this.$('.right-menu__container_tablet') : $('#right-menu');
    if (rightMenu?.isActionListAvailable()) place?.replaceChildren(rightMenu.el);
    this.handleOfflineDependentActions();
  }

  isRightMenuOpened(): boolean {
    return Boolean(this.rightMenu?.isActionListAvailable() && this.rightMenu._isRightMenuOpened);
  }

  disposeRightMenu(): void {
    this.rightMenu?.dispose();
    this.rightMenu = undefined;
  }

  /** Shows the button when an action is available. Writing an email from the list needs a connection. */
  handleOfflineDependentActions(): void {
    const isEmailList = this.context.get('module') === 'Emails' && this.context.get('dataView') === 'list';
    const canAct = !this.#isRefused && (!isEmailList || isOnline());
    this.$('.createBtn').toggleClass('hide', !canAct || !this.rightMenu?.availableActions.length);
  }

  protected override _dispose(): void {
    this.disposeRightMenu();
    super._dispose();
  }

  // User input

  onMenuClick(): void {
    if (this.#config.mainMenu) this.sendAction({ name: 'header:menu:click' });
  }

  onAddClicked(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    event.stopPropagation();
    app.alert.dismissAlerts();
    if (this.rightMenu?.isActionListAvailable()) {
      this.rightMenu.toggle();
      app.tutorial.show('plus-menu', this.module);
    } else this.rightMenu?.executeAction(this.rightMenu.quickAction);
  }

  /** Closes the open menu when the finger moves toward its side, otherwise opens the opposite one. */
  onSwipe(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const isTowardsStart = (event.type === 'swipeLeft') === isDirectionLTR();
    const isLying = app.deviceOrientationManager.orientation === app.Orientation.LANDSCAPE;
    if (!isTowardsStart && app.isTablet && isLying) return;
    const hasList = this.rightMenu?.isActionListAvailable();
    const main = { isOpen: app.tarvo.mainMenu?.isOpened(), toggle: () => this.onMenuClick() };
    const right = { isOpen: this.isRightMenuOpened(), toggle: () => hasList && this.onAddClicked(event) };
    const [near, far] = isTowardsStart ? [main, right] : [right, main];
    if (near.isOpen) near.toggle();
    else if (!far.isOpen) far.toggle();
  }
}
