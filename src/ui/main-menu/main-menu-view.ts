import type { ScreenChange } from '../../app/screens/controller';
import { getOfflineStatusClass } from '../../app/utils/connection';
import { untilIdle } from '../../app/utils/page';
import { getInitials } from '../../app/utils/plain-text';
import { getFileOptions } from '../../framework/api/file-options';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { MainMenuItem } from '../customization-api';
import { glide } from '../glide';
import { updateOfflineIcons } from '../header/offline-status';
import { StaticView } from '../static-view';
import { takePage } from '../take-page';
import { abbreviate } from '../template-helpers/module-icon';
import { DragAndDropReorder, type ReorderableView } from '../touch/drag-and-drop-reorder';
import { mainMenuItemsStore } from './main-menu-items-store';
import { getAppEntries, getTopEntries, type MenuEntry } from './menu-entries';

declare module '../../app/start-up/tarvo' {
  interface Tarvo {
    /** Created with the first screen. */
    mainMenu?: MainMenuView;
  }
}

declare module '../component-registry' {
  interface ViewTypes {
    'main-menu': typeof MainMenuView;
  }
}

/** The panel with the user, the modules in the user's order, and the entries of the app itself. */
export class MainMenuView extends StaticView implements ReorderableView<MainMenuItem> {
  override _stringType = 'main-menu';
  menuItems: MainMenuItem[] = [];
  topMenuItems: MenuEntry[] = [];
  appMenuItems: MenuEntry[] = [];
  _isOpened = false;
  #givePageBack = () => {};
  #picture?: { userId?: string; image: HTMLImageElement };
  readonly #reorder = new DragAndDropReorder<MainMenuItem>({
    view: this,
    getItems: () => this.menuItems,
    item: 'menu-item--draggable',
    clone: 'area--clone',
    scroll: 'menu__inner',
  });

  override events(own?: DomEvents): DomEvents {
    return super.events({
      ...this.#reorder.events,
      'contextmenu .area--draggable': (event) => event.preventDefault(),
      'click .menu-item--draggable .menu-item__link': this.onModuleClick,
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'app:view:change': this.onViewChange,
      'app:orientation:changed': () => app.isTablet && this.onClose(),
      'offline:status:update': () => updateOfflineIcons(this.$el),
      // The offline entry is added or removed.
      'offline:toggled': () => this.render(),
    };
  }

  // Content

  /** Renders the menu for the user who signed in. */
  start(): void {
    // The menu keeps its scroll position when it's rendered again.
    this.$('.menu__inner').scrollTop(0);
    this.render();
    this._loadUserPicture();
    app.events.once('app:view:ready', () => this.#loadFont());
  }

  /** When a font arrives, the browser lays out the whole page again. Don't let the first opening wait for that. */
  async #loadFont(): Promise<void> {
    await untilIdle();
    await document.fonts.load(getComputedStyle(this.el).font, this.el.textContent ?? '').catch(() => {});
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.topMenuItems = getTopEntries();
    this.menuItems = mainMenuItemsStore.getMenuItems();
    this.appMenuItems = getAppEntries();
    this.el.ariaLabel = app.lang.get('LBL_MOBILE_MAIN_MENU');
  }

  protected override _renderHtml(): void {
    const { id, attributes } = app.user;
    const { full_name = '', title, address_city } = attributes;
    super._renderHtml({
      userId: id,
      userName: full_name,
      userInitials: getInitials(full_name),
      userPlace: [title, address_city].filter(Boolean).join(', '),
      topMenuItems: this.topMenuItems,
      menuItems: this.menuItems.map((item) => ({ ...item, initials: abbreviate(item.label) })),
      appMenuItems: this.appMenuItems,
      offlineStatusClass: getOfflineStatusClass(),
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.highlightActiveMenuItem(app.controller.getScreenContext());
    this.#showPicture();
  }

  /** Marks the entry of a screen as the current one. */
  highlightActiveMenuItem({ root, module, parentModule, dashboardId }: ScreenChange): void {
    const place = root || module || parentModule;
    const routes: Record<string, string> = { TxLog: 'Offline', Dashboards: `Dashboards/${dashboardId}` };
    const link = `#${(place && routes[place]) ?? place}`;
    for (const entry of this.$('.menu-item__link').get()) {
      const isCurrent = entry.getAttribute('href') === link;
      entry.parentElement?.classList.toggle('current', isCurrent);
      entry.ariaCurrent = isCurrent ? 'page' : null;
    }
  }

  onItemsOrderChanged(items: MainMenuItem[]): void {
    mainMenuItemsStore.saveItems(items);
  }

  /** Shows the user's picture. An id means that the picture is new. */
  _loadUserPicture(pictureId?: string): void {
    const { id = '' } = app.user;
    // An empty value from the server means that the user has no picture.
    const isMissing = !pictureId && app.user.get('picture') === '';
    const isKnown = !pictureId && this.#picture?.userId === id;
    if (!app.api.isAuthenticated() || isMissing || isKnown) return;
    const file = { module: 'Users', id, field: 'picture' };
    const url = app.api.buildFileURL(file, getFileOptions());
    const image = new Image();
    image.alt = '';
    image.onload = () => {
      this.#picture = { userId: id, image };
      this.#showPicture();
    };
    image.src = pictureId ? `${url}&id=${encodeURIComponent(pictureId)}` : url;
  }

  /** Shows the picture only if it belongs to the current user. */
  #showPicture(): void {
    const { userId, image } = this.#picture ?? {};
    if (!image || userId !== app.user.id) return;
    this.$('.menu-user__icon').addClass('withPicture').empty().append(image);
  }

  /** An entry of an extension can run a handler. */
  onModuleClick(event: JQuery.ClickEvent): void {
    const { index } = event.currentTarget.parentElement.dataset;
    const { handler } = this.menuItems[index] ?? {};
    if (!handler) return;
    event.preventDefault();
    handler();
  }

  // Opening and closing

  isOpened(): boolean {
    return this._isOpened;
  }

  /** Opens or closes the menu. Toggles it when no value is given. */
  toggleMenu(show = !this._isOpened, disableAnimation = false, callback?: () => void): void {
    if (show === this._isOpened) {
      callback?.();
      return;
    }
    this._isOpened = show;
    const toggle = () => document.body.classList.toggle('show-menu-left', show);
    glide(this.el, toggle, disableAnimation).then(callback);
    if (show) this.#givePageBack = takePage(this, () => this.toggleMenu(false));
    else this.#givePageBack();
  }

  /** Called when the screen changes or the user presses the device's Back button. */
  onClose(): void {
    this.toggleMenu(false, true);
  }

  onViewChange(screen: ScreenChange): void {
    if (screen.isDynamic) return;
    this.highlightActiveMenuItem(screen);
    this.onClose();
  }

  protected override _dispose(): void {
    this.onClose();
    super._dispose();
  }
}
