import { compact } from 'lodash-es';
import type { DashletEntry } from '../../app/dashboards/dashlet-entry';
import { dashletTypes, getEffectiveType } from '../../app/dashboards/dashlet-types';
import { logError } from '../../app/logger';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewClass } from '../../framework/components/view-manager';
import type { Bean } from '../../framework/records/bean';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { PaginationSwitcherView } from '../../ui/container/pagination-switcher-view';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewAction, ViewDefinition, ViewSlot } from '../../ui/container/view-definition';
import { TarvoLayout } from '../../ui/layout/tarvo-layout';
import type { TarvoView } from '../../ui/tarvo-view';
import { DashletView } from '../base/dashlet-view';
import { readParentRecord } from '../base/explained-error';
import { getDashletIcon } from './dashlet-icon';
import { FailedDashletView } from './failed-dashlet-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    dashboard: typeof DashboardView;
  }
}

export interface DashboardViewOptions extends SwitchContainerOptions {
  dashboardId?: string;
  /** The record whose dashboard it is. */
  parentModule?: string;
  parentModelId?: string;
  parentModel?: TarvoBean;
  /** A record is open beside it. */
  isRecordVisible?: boolean;
}

interface Tile {
  dashlet: DashletEntry;
  title: string;
  icon: string;
  /** Colours the tile. */
  type: string;
}

/**
 * A dashboard: tiles, and behind each tile a page with its dashlet. The address says which one is on show, so a tap
 * and a swipe just go to another address. Tile, dashlet and page share one index.
 */
export class DashboardView extends SwitchContainerView {
  declare options: DashboardViewOptions;
  override _stringType = 'dashboard';
  override className = 'dashboard';
  override template = 'dashboard';
  override navigationName = NavigationInitiator.DASHBOARD;
  /** The dashlet on show can have something for the menu in the header. */
  readonly menuType = 'dashboard';
  override activeIndex?: number = undefined;
  override omitSwitcherForOneView = false;
  override loadViewOnSwitch = true;
  override switcherCss = 'dashboard__pager';
  override hiddenViewCss = '';
  tiles: Tile[] = [];
  /** The pages are drawn with the first dashlet. */
  hasPages = false;
  #dashboard?: TarvoBean;
  #parentModel?: TarvoBean;
  #isParentMissing = false;
  #parentArrival?: Promise<unknown>;
  readonly #loading = new Set<TarvoView>();
  /** The dashlet that was opened from its tile. */
  #invokedId?: string;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .dashlet__item': this.#onTileClick,
      ...own,
    });
  }

  override initialize(options: DashboardViewOptions): void {
    this.#dashboard = app.tarvo.dashboards.getDashboard(options.dashboardId);
    if (this.#dashboard?.get('view_name') === 'record') this.#parentModel = this.#findParent(options);
    super.initialize(options);
  }

  /**
   * The record that the screen before has loaded, else one that is loaded with the first dashlet. An address can name
   * the dashboard alone: then it is shown as one of the start page.
   */
  #findParent(options: DashboardViewOptions): TarvoBean | undefined {
    const { context, parentModel, parentModule, parentModelId } = options;
    const known: Bean | undefined = parentModel ?? context?.get('parentModel');
    if (!known && !parentModelId) return undefined;
    // That screen may still be waiting for it.
    this.#isParentMissing = !known?.dataFetched;
    const parent = app.data.createBean(
      parentModule ?? known?.module,
      known?.toJSON() ?? { id: parentModelId },
    );
    this.listenTo(parent, 'sync', () => {
      this.#isParentMissing = false;
      this.updateHeader();
    });
    return parent;
  }

  // Dashlets

  override getViewDefs(): ViewDefinition[] {
    const dashlets = app.tarvo.dashboards.getDashboardDashlets(this.#dashboard?.id);
    this.tiles = dashlets.map((dashlet) => ({
      dashlet,
      title: app.tarvo.dashboards.getDashletTitle(dashlet.view),
      icon: getDashletIcon(dashlet.view),
      type: getEffectiveType(dashlet.view),
    }));
    return dashlets.map((dashlet) => this.#defineDashlet(dashlet));
  }

  #defineDashlet(dashlet: DashletEntry): ViewDefinition {
    const { module } = dashlet.view;
    const type = getEffectiveType(dashlet.view);
    // An extension can show a type in its own way that the app knows too.
    const isCustom = app.tarvo.dashboards.getDashletTypeRegistry().has(type);
    const baseType = (!isCustom && dashletTypes[type]?.view) || type;
    return {
      viewId: dashlet.id,
      // Whoever registers a dashlet builds it on the app's views.
      view: (app.componentRegistry.findViewClass({ baseType, module }) ??
        FailedDashletView) as ViewClass<TarvoView>,
      meta: { ...dashlet },
      module,
      dashboardId: this.#dashboard?.id,
      parentModel: this.#parentModel,
      readParent: () => this.#loadParent(),
    };
  }

  /** A dashlet that can't be made leaves the others alone. */
  override createView(definition: ViewDefinition): TarvoView {
    try {
      const dashlet = super.createView(definition);
      this.listenTo(dashlet, 'dashlet:titled', this.updateHeader);
      return dashlet;
    } catch (error) {
      logError(`Failed to make the dashlet "${definition.viewId}": `, error);
      return super.createView(Object.assign(definition, { view: FailedDashletView }));
    }
  }

  /** Every dashlet has a page of its own. */
  override renderView(child: TarvoView): void {
    this.$viewContainer = this.$('.dashlet__b').eq(this.getViewIndex(child));
    super.renderView(child);
  }

  /** The dashlets have data views of their own. */
  override setChildDataView(): void {}

  // What is on show

  /** The dashlet that the address names. A dashboard on a tab has no address of its own, and shows its tiles. */
  get #addressedId(): string | undefined {
    return this.layout instanceof TarvoLayout ? this.layout.getDefinition().dashletId : undefined;
  }

  get #shownTile(): Tile | undefined {
    return this.currentView && this.tiles[this.getViewIndex(this.currentView)];
  }

  override onAfterShow(): void {
    const id = this.#addressedId;
    const index = this.tiles.findIndex(({ dashlet }) => dashlet.id === id);
    if (index < 0) this.#showTiles();
    else if (index !== this.activeIndex) this.#open(index);
    this.updateHeader();
    this.el.classList.toggle('show-paginator', this.#hasPager);
    super.onAfterShow();
  }

  /** On a tablet, the record that was opened from a dashlet has most of the room: none is left for the pager. */
  get #hasPager(): boolean {
    const { isRootScreen, isRecordVisible } =
      this.layout instanceof TarvoLayout ? this.layout.getDefinition() : {};
    return this.currentView !== undefined && this.tiles.length > 1 && !(isRootScreen && isRecordVisible);
  }

  #open(index: number): void {
    if (!this.hasPages) {
      this.hasPages = true;
      this.render();
    }
    this.switchView({ index, disableAnimation: !this.currentView });
  }

  override switchView(options: SwitchOptions): void {
    if (this.currentView instanceof DashletView) this.currentView.onBeforeHide();
    super.switchView(options);
    const { currentView: dashlet } = this;
    this.el.classList.add('show-dashlets');
    // Neither the keyboard nor a screen reader reaches the pages beside this one.
    for (const [index, page] of this.$('.dashlet__b').get().entries())
      page.inert = index !== this.activeIndex;
    if (dashlet instanceof DashletView && this.#invokedId === dashlet.meta.id) {
      dashlet.onInvokedFromDashboard();
    }
    this.#invokedId = undefined;
  }

  #showTiles(): void {
    const { currentView: dashlet } = this;
    this.el.classList.remove('show-dashlets');
    if (!dashlet) return;
    if (dashlet instanceof DashletView) dashlet.onBeforeHide();
    this.abortActiveRequests();
    dashlet.unbindGlobalEvents();
    this.activeIndex = undefined;
    this.currentView = undefined;
  }

  /** A dashboard that was opened by its address knows only the id of the record. */
  #loadParent(): Promise<unknown> | undefined {
    const parent = this.#parentModel;
    if (!parent || !this.#isParentMissing) return undefined;
    this.#parentArrival ??= readParentRecord(parent, { view: 'record' }).finally(() => {
      this.#parentArrival = undefined;
    });
    return this.#parentArrival;
  }

  // The pager

  override createSwitcher(): void {
    if (!this.hasPages) return;
    this.viewSwitcher = {
      switcherType: PaginationSwitcherView,
      options: {
        $parentEl: this.$el,
        containerSelector: '.dashlets__slider-area',
        settings: { wrapperClass: 'dashlets__slider', slideClass: 'dashlet__b', spaceBetween: 2 },
      },
    };
    super.createSwitcher();
  }

  /** A swipe only goes to another address, which then shows the dashlet. */
  override onSwitchView({ index }: SwitchOptions): void {
    if (index !== this.activeIndex) this.#navigate(index);
  }

  #onTileClick(event: JQuery.ClickEvent): void {
    const index = Number(event.currentTarget.dataset.dashletIndex);
    this.#invokedId = this.tiles[index]?.dashlet.id;
    this.#navigate(index);
  }

  #navigate(index: number): void {
    const id = this.tiles[index]?.dashlet.id;
    if (id) app.controller.navigate(this.#getAddress(id), { initiator: this.navigationName });
  }

  #getAddress(dashletId: string): string {
    const dashboard = ['Dashboards', this.#dashboard?.id, dashletId];
    if (!this.#parentModel) return dashboard.join('/');
    const screen = app.controller.getScreenContext();
    const { parentModule, parentModelId, modelId, link } = screen;
    const { linkParentModule, linkParentModelId, moduleLink } = screen;
    const place = link
      ? [parentModule, parentModelId, 'link', link, modelId]
      : moduleLink
        ? [linkParentModule, linkParentModelId, 'link', moduleLink, parentModelId]
        : [app.controller.getScreenContextRoot(), this.#parentModel?.module, this.#parentModel?.id];
    return [...compact(place), ...dashboard].join('/');
  }

  // Loading

  /**
   * Loads the dashlet on show again: when the app was left for a while, or when a record was saved that it may show. The
   * others load when they are shown.
   */
  override async loadData({ partialLoad, modules = [], ...options }: ReloadOptions = {}): Promise<void> {
    // There are no records of the dashboard itself: from now on the screen hears what has changed elsewhere.
    if (this.collection) this.collection.dataFetched = true;
    const { currentView: dashlet } = this;
    if (!dashlet || this.#loading.has(dashlet)) return;
    const { module } = dashlet.options;
    const mayShowIt = !module || module === 'Dashboards' || modules.includes(module);
    if (partialLoad && mayShowIt) await this._loadView(dashlet, { partialLoad, modules, ...options });
    else if (!partialLoad) await this._loadView(dashlet, { ...options, forceFetch: true });
  }

  /** A dashlet can rely on its record being there. One that fails says so on its own page. */
  override async _loadView(child: ViewSlot, options?: LoadOptions): Promise<void> {
    if (!child) return;
    child._dataObsolete = false;
    this.#loading.add(child);
    try {
      await this.#loadParent();
      if (!child.disposed) await super._loadView(child, options);
    } catch (error) {
      if (child instanceof DashletView) child.showFailure(error);
    } finally {
      this.#loading.delete(child);
    }
  }

  // The header

  /** On a tab, the header is that of the record's screen. */
  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    if (!(this.layout instanceof TarvoLayout)) return config;
    const { isRootScreen } = this.options;
    const title = this.#getTitle();
    const subtitle = this.#parentModel && app.lang.getModuleName(this.#parentModel.module);
    const common = {
      ...config,
      mainMenu: true,
      // For the dashlet on show to ask for.
      rightMenu: false,
      cancel: false,
      offlineEnabled: Boolean(app.offlineEnabled),
    };
    const own = this.#parentModel
      ? { ...common, title: this.#getParentName(), subtitle, back: !app.isTablet || !isRootScreen }
      : { ...common, title, back: false, dashboardHome: this.currentView !== undefined };
    return super.headerConfig(own);
  }

  /** The header is that of the dashlet on show. */
  override _getViewsForAction(action: ViewAction): ViewSlot[] {
    return action === 'header_config' ? [this.currentView] : super._getViewsForAction(action);
  }

  createInDashlet(): void {
    if (this.currentView instanceof DashletView) this.currentView.createNew?.();
  }

  #getTitle(): string {
    const { title } = this.#shownTile ?? {};
    const { name = '', dashboard_module } = this.#dashboard?.attributes ?? {};
    if (title === undefined) return app.lang.get(String(name), String(dashboard_module));
    const { dataTitle = '' } = this.currentView instanceof DashletView ? this.currentView : {};
    return compact([title, dataTitle]).join(' ');
  }

  #getParentName(): string {
    return (this.#parentModel && getRecordName(this.#parentModel)) || app.lang.get('LBL_LOADING');
  }

  updateHeader(): void {
    this.setSubtitle(this.#getTitle());
    this.setSubtitleVisible(this.#parentModel !== undefined && this.currentView !== undefined);
    app.controller.updateHeader(this, () => this.headerConfig());
  }

  /** Names the dashlet over it, where the header has the name of the record. */
  setSubtitle(text: string): void {
    this.$('.dashlets__title').text(text);
  }

  setSubtitleVisible(isVisible: boolean): void {
    this.$('.dashlets__title').toggleClass('hide', !isVisible);
  }

  onHeaderDashboardHomeClick(): boolean {
    app.controller.goUp();
    return true;
  }
}
