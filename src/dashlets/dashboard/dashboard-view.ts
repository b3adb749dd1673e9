import { compact, debounce } from 'lodash-es';
import type { DashletEntry } from '../../app/dashboards/dashlet-entry';
import { dashletTypes, getEffectiveType } from '../../app/dashboards/dashlet-types';
import { logError } from '../../app/logger';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewClass } from '../../framework/components/view-manager';
import type { Bean } from '../../framework/records/bean';
import { listChangedAlong } from '../../framework/records/parts';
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
import { ReportDashlet } from '../reports/report-dashlet';
import { getDashletIcon } from './dashlet-icon';
import { FailedDashletView } from './failed-dashlet-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    dashboard: typeof DashboardView;
  }
}

export interface DashboardViewOptions extends SwitchContainerOptions {
  dashboardId?: string;
  /** The module of the record that the dashboard belongs to. */
  parentModule?: string;
  parentModelId?: string;
  parentModel?: TarvoBean;
  /** A record is open next to the dashboard. */
  isRecordVisible?: boolean;
}

/** The modules of dashlets that show or add up the records of other modules. */
const SUMMARIES = ['Forecasts', 'Reports', 'Activities'];

interface Tile {
  dashlet: DashletEntry;
  title: string;
  icon: string;
  /** Sets the color of the tile. */
  type: string;
}

/**
 * A dashboard: a grid of tiles, and a page for each dashlet. The URL says which one is visible, so a tap or a swipe
 * only navigates to another URL. Tile, dashlet and page share the same index.
 */
export class DashboardView extends SwitchContainerView {
  declare options: DashboardViewOptions;
  override _stringType = 'dashboard';
  override className = 'dashboard';
  override template = 'dashboard';
  override navigationName = NavigationInitiator.DASHBOARD;
  /** The visible dashlet can add entries to the menu in the header. */
  readonly menuType = 'dashboard';
  override activeIndex?: number = undefined;
  override omitSwitcherForOneView = false;
  override loadViewOnSwitch = true;
  override switcherCss = 'dashboard__pager';
  override hiddenViewCss = '';
  tiles: Tile[] = [];
  /** The pages are created with the first dashlet. */
  hasPages = false;
  #dashboard?: TarvoBean;
  #parentModel?: TarvoBean;
  #isParentMissing = false;
  #parentArrival?: Promise<unknown>;
  readonly #loading = new Set<TarvoView>();
  /** The dashlet that the user opened from its tile. */
  #invokedId?: string;
  /** Modules with changes that were waiting and have now reached the server. */
  readonly #sentModules = new Set<string>();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .dashlet__item': this.#onTileClick,
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:tx:success': ({ tx: { _tx_bean_module: module } }) => {
        for (const each of [module, ...listChangedAlong(module)]) this.#sentModules.add(each);
        this.#refreshSoon();
      },
    };
  }

  override initialize(options: DashboardViewOptions): void {
    this.#dashboard = app.tarvo.dashboards.getDashboard(options.dashboardId);
    if (this.#dashboard?.get('view_name') === 'record') this.#parentModel = this.#findParent(options);
    super.initialize(options);
  }

  /**
   * Returns the record from the previous screen, or one that loads with the first dashlet. A URL can contain only the
   * dashboard. The dashboard then behaves like one on the home screen.
   */
  #findParent(options: DashboardViewOptions): TarvoBean | undefined {
    const { context, parentModel, parentModule, parentModelId } = options;
    const known: Bean | undefined = parentModel ?? context?.get('parentModel');
    if (!known && !parentModelId) return undefined;
    // The previous screen may still be loading the record.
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
    // An extension can replace the view of a built-in type.
    const isCustom = app.tarvo.dashboards.getDashletTypeRegistry().has(type);
    const baseType = (!isCustom && dashletTypes[type]?.view) || type;
    return {
      viewId: dashlet.id,
      // Extensions build their dashlets on the app's views, so the cast is safe.
      view: (app.componentRegistry.findViewClass({ baseType, module }) ??
        FailedDashletView) as ViewClass<TarvoView>,
      meta: { ...dashlet },
      module,
      dashboardId: this.#dashboard?.id,
      dashletId: dashlet.id,
      parentModel: this.#parentModel,
      readParent: () => this.#loadParent(),
    };
  }

  /** If a dashlet can't be created, the others still work. */
  override createView(definition: ViewDefinition): TarvoView {
    try {
      const dashlet = super.createView(definition);
      this.listenTo(dashlet, 'dashlet:titled', this.updateHeader);
      return dashlet;
    } catch (error) {
      logError(`Failed to create the dashlet "${definition.viewId}": `, error);
      return super.createView(Object.assign(definition, { view: FailedDashletView }));
    }
  }

  /** Each dashlet has its own page. */
  override renderView(child: TarvoView): void {
    this.$viewContainer = this.$('.dashlet__b').eq(this.getViewIndex(child));
    super.renderView(child);
  }

  /** Does nothing, because each dashlet has its own data view. */
  override setChildDataView(): void {}

  // Navigation

  /** The dashlet in the URL. A dashboard on a tab has no URL of its own and shows its tiles. */
  get #addressedId(): string | undefined {
    return this.layout instanceof TarvoLayout ? this.layout.getDefinition().dashletId : undefined;
  }

  get #shownTile(): Tile | undefined {
    return this.currentView && this.tiles[this.getViewIndex(this.currentView)];
  }

  override onAfterShow(): void {
    const id = this.#addressedId;
    const index = this.tiles.findIndex(({ dashlet }) => dashlet.id === id);
    if (index < 0) this.home();
    else if (index !== this.activeIndex) this.#open(index);
    this.updateHeader();
    this.el.classList.toggle('show-paginator', this.#hasPager);
    super.onAfterShow();
  }

  /** On a tablet, a record that was opened from a dashlet takes most of the screen and leaves no room for the pager. */
  get #hasPager(): boolean {
    const { isRootScreen, isRecordVisible } =
      this.layout instanceof TarvoLayout ? this.layout.getDefinition() : {};
    return this.currentView !== undefined && this.tiles.length > 1 && !(isRootScreen && isRecordVisible);
  }

  #open(index: number): void {
    if (!this.hasPages) {
      this.hasPages = true;
      const { scrollTop = 0 } = this.$('.dashlets__list').get(0) ?? {};
      this.render();
      this.$('.dashlets__list').scrollTop(scrollTop);
    }
    this.switchView({ index, disableAnimation: !this.currentView });
  }

  override switchView(options: SwitchOptions): void {
    hide(this.currentView);
    super.switchView(options);
    const { currentView: dashlet } = this;
    this.el.classList.add('show-dashlets');
    // Keep the keyboard and screen readers out of the hidden pages.
    for (const [index, page] of this.$('.dashlet__b').get().entries())
      page.inert = index !== this.activeIndex;
    if (dashlet instanceof DashletView && this.#invokedId === dashlet.meta.id) {
      callAndGoOn(() => dashlet.onInvokedFromDashboard());
    }
    this.#invokedId = undefined;
  }

  /** Shows the tiles in place of the visible dashlet. */
  home(): void {
    const { currentView: dashlet } = this;
    this.el.classList.remove('show-dashlets');
    if (!dashlet) return;
    hide(dashlet);
    this.abortActiveRequests();
    callAndGoOn(() => dashlet.unbindGlobalEvents());
    this.activeIndex = undefined;
    this.currentView = undefined;
  }

  /** A dashboard that was opened by its URL only knows the id of the record. */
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

  /** A swipe only navigates to another URL, which then shows the dashlet. */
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
    if (id) this.navigateToDashlet(id);
  }

  navigateToDashlet(id: string): void {
    app.controller.navigate(this.#getAddress(id), { initiator: this.navigationName });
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
   * Reloads the visible dashlet when the user returns to the app after a while, or when a saved record may affect it.
   * The others load when the user opens them.
   */
  override async loadData({ partialLoad, modules = [], ...options }: ReloadOptions = {}): Promise<void> {
    // The dashboard has no records itself. This flag makes the screen listen to changes elsewhere.
    if (this.collection) this.collection.dataFetched = true;
    if (partialLoad && modules.includes(this.#parentModel?.module ?? '')) {
      // The dashboard has its own copy of the record, and every dashlet can depend on its values.
      this.#isParentMissing = true;
      for (const each of this.getViews()) each._dataObsolete = true;
      return this.loadData(options);
    }
    const { currentView: dashlet } = this;
    if (!dashlet || this.#loading.has(dashlet)) return;
    const { module } = dashlet.options;
    // The module of a report is that of its records, but it can have fields of related ones.
    const isForAll = !module || module === 'Dashboards' || dashlet instanceof ReportDashlet;
    const mayShowIt = isForAll ? showsRecords(dashlet) : modules.includes(module);
    if (!partialLoad || SUMMARIES.includes(module ?? '')) {
      await this._loadView(dashlet, { ...options, forceFetch: true });
    } else if (mayShowIt) await this._loadView(dashlet, { partialLoad, modules, ...options });
  }

  /** The server only adds up what it has. An answer that is still on its way may lack the changes. */
  readonly #refreshSoon = debounce(() => {
    const { currentView: dashlet, disposed } = this;
    if (disposed) return;
    if (dashlet && this.#loading.has(dashlet)) {
      this.#refreshSoon();
      return;
    }
    const modules = [...this.#sentModules];
    this.#sentModules.clear();
    this.loadData({ partialLoad: true, modules, backgroundSync: true });
  }, 250);

  /** Loads the record first, so that dashlets can rely on it. A dashlet that fails shows the error on its own page. */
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

  /** On a tab, the record's screen controls the header. */
  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    if (!(this.layout instanceof TarvoLayout)) return config;
    const { isRootScreen } = this.options;
    const title = this.#getTitle();
    const subtitle = this.#parentModel && app.lang.getModuleName(this.#parentModel.module);
    const common = {
      ...config,
      mainMenu: true,
      // The visible dashlet can turn this on.
      rightMenu: false,
      cancel: false,
      offlineEnabled: Boolean(app.offlineEnabled),
    };
    const own = this.#parentModel
      ? { ...common, title: this.#getParentName(), subtitle, back: !app.isTablet || !isRootScreen }
      : { ...common, title, back: false, dashboardHome: this.currentView !== undefined };
    return super.headerConfig(own);
  }

  /** The visible dashlet controls the header. */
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

  /** Shows the dashlet's name above the dashlet if the header shows the name of the record. */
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

  // For extensions

  /** Returns nothing while the dashboard shows its tiles. */
  getActiveDashletId(): string | undefined {
    return this.#shownTile?.dashlet.id;
  }
}

function hide(dashlet: ViewSlot): void {
  if (dashlet instanceof DashletView) callAndGoOn(() => dashlet.onBeforeHide());
}

function showsRecords(dashlet: TarvoView): boolean {
  return !(dashlet instanceof DashletView) || dashlet.showsRecords;
}
