import { isEqual } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ViewName } from '../component-registry';
import { glide } from '../glide';
import { keepFocus } from '../keep-focus';
import type { RecordAction } from '../record-actions/record-action';
import { recordActionManager } from '../record-actions/record-action-manager';
import { StaticView } from '../static-view';
import { takePage } from '../take-page';
import type { TarvoView, TarvoViewOptions } from '../tarvo-view';

declare module '../component-registry' {
  interface ViewTypes {
    'right-menu': typeof RightMenuView;
  }
}

/** The main view of a screen, with the properties that the menu reads. */
export interface MenuScreen extends TarvoView {
  /** The type of actions that the screen offers, such as "calendar". Lists and records don't need it. */
  menuType?: string;
  /** The visible list, if the screen wraps it in search and filters. */
  getCurrentList?(): TarvoView;
  getViewById?(id: string): TarvoView | undefined;
}

export interface RightMenuOptions extends TarvoViewOptions {
  parentView?: MenuScreen;
  /** The header with the button that opens the menu. */
  headerRef?: TarvoView;
  /** Variant of the screen, such as "relationships". */
  viewSubType?: string;
}

/** The actions of a screen, opened with the button at the end of its header. */
export class RightMenuView extends StaticView {
  declare options: RightMenuOptions;
  override _stringType = 'right-menu';
  override tagName = 'nav';
  override className = 'right-menu';
  availableActions: RecordAction[] = [];
  _isRightMenuOpened = false;
  #givePageBack = () => {};

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .menu-item__link': this.onActionClick, ...own });
  }

  override initialize(options: RightMenuOptions): void {
    super.initialize(options);
    this.availableActions = this.getAvailableActions();
    this.el.ariaLabel = app.lang.get('LBL_MOBILE_ACTIONS');
  }

  // Actions

  /** The only action, if it can run without a menu. */
  get quickAction(): RecordAction | undefined {
    const [action, ...others] = this.availableActions;
    return action?.isQuickAction && !others.length ? action : undefined;
  }

  isActionListAvailable(): boolean {
    return this.availableActions.length > 0 && !this.quickAction;
  }

  getAvailableActions(): RecordAction[] {
    const { parentView, viewSubType } = this.options;
    const { viewType, view, model } = findTarget(parentView);
    return view ? recordActionManager.getRightMenuActions({ view, model, viewType, viewSubType }) : [];
  }

  /** Collects the actions again and renders them. */
  refillMenu(): void {
    this.availableActions = this.getAvailableActions();
    this.render();
  }

  /** The actions for a record depend on its values, which may arrive while the menu is open. */
  readonly #onSync = (): void => {
    const describe = () => this.availableActions.map(({ name, isEnabled }) => [name, isEnabled]);
    const before = describe();
    this.availableActions = this.getAvailableActions();
    if (!isEqual(describe(), before)) keepFocus(this.$el, () => this.render());
  };

  executeAction(action: RecordAction | undefined): void {
    const { view, model } = findTarget(this.options.parentView);
    recordActionManager.callAction(action, view, model);
  }

  onActionClick(event: JQuery.ClickEvent): void {
    event.preventDefault();
    event.stopPropagation();
    const name = event.currentTarget.getAttribute('action');
    this.executeAction(this.availableActions.find((action) => action.name === name));
  }

  // Opening and closing

  /** Opens or closes the menu. Toggles it when no value is given. */
  toggle(show = !this._isRightMenuOpened, disableAnimation = false, callback?: () => void): void {
    if (show === this._isRightMenuOpened) {
      callback?.();
      return;
    }
    this._isRightMenuOpened = show;
    if (show) {
      this.refillMenu();
      this.listenTo(findTarget(this.options.parentView).model, 'sync', this.#onSync);
      this.$el.addClass('show');
      this.#givePageBack = takePage(this, () => this.toggle(false));
    } else {
      this.stopListening(undefined, 'sync', this.#onSync);
      this.#givePageBack();
    }
    this.#move(show, disableAnimation).then(() => {
      this.$el.toggleClass('show', this._isRightMenuOpened);
      callback?.();
    });
  }

  /** On a tablet the menu drops down from the header. On a phone the page slides aside and uncovers it. */
  async #move(isOpen: boolean, isImmediate: boolean): Promise<void> {
    const page = document.querySelector('#wrapper');
    this.options.headerRef?.$('.createBtn').toggleClass('active', isOpen);
    if (app.isTablet || !page) return;
    await glide(page, () => document.body.classList.toggle('show-right-menu', isOpen), isImmediate);
  }

  /** Called when the screen changes or the user presses the device's Back button. */
  onClose(): void {
    this.toggle(false, true);
  }

  protected override _dispose(): void {
    this.onClose();
    super._dispose();
  }
}

/** Which actions to offer, and the view and the record or list that they work on. */
interface MenuTarget {
  viewType?: string;
  view?: TarvoView;
  model?: TarvoBean | BeanCollection;
}

function findTarget(screen?: MenuScreen): MenuTarget {
  const isOf = (baseType: ViewName) =>
    app.componentRegistry.isKindOf(screen, { baseType, module: screen?.module });
  // The search covers all modules, whichever list it currently shows.
  if (screen?._stringType === 'global-search') return { viewType: 'list', view: screen, model: screen.model };
  const hasOwnMenu = screen?.menuType && !screen.getCurrentList;
  if (!hasOwnMenu && (isOf('list') || screen?.getCurrentList)) {
    const view = screen?.getCurrentList?.() ?? screen;
    return { viewType: 'list', view, model: view?.collection };
  }
  const isRecord = isOf('detail');
  const view = (isRecord && screen?.getViewById?.('detail')) || screen;
  return { viewType: isRecord ? 'detail' : screen?.menuType, view, model: view?.model ?? view?.collection };
}
