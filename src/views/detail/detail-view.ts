import type { EventHandler } from 'backbone';
import { compact, debounce } from 'lodash-es';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import { Context } from '../../framework/records/context';
import type { Model } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import type { SyncSettings } from '../../framework/records/sync-options';
import { isOn } from '../../framework/utils/is-on';
import { AreaPartView } from '../../ui/areas/area-part-view';
import { ComingValues } from '../../ui/coming-values';
import { ContainerView } from '../../ui/container/container-view';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    detail: typeof DetailView;
  }
}

export interface DetailViewOptions extends ContainerViewOptions {
  /** Opens a different edit screen than the default one. */
  openEditScreen?: (data?: Record<string, unknown>) => void;
}

/** How long the screen waits for a record without known values, in milliseconds. */
const PATIENCE = 150;

/** The screen of a single record: its card, and below it tabs with its fields and related records. */
export class DetailView extends ContainerView {
  override _stringType = 'detail';
  override className = 'record-screen scroll';
  /** The tabs that reload after the record was saved elsewhere. */
  partialLoadViewIds = ['relatedrecs'];
  isRecSummaryVisible = true;
  isRelatedRecsVisible = true;
  isDashboardsTabVisible = true;
  isActivityStreamVisible = true;
  #isOpened = false;
  readonly #appearSoon = debounce(() => this.el.classList.remove('hide'), PATIENCE);

  override getDataView(): string {
    return 'detail';
  }

  /** The card and the tabs define which fields to load. */
  override getContextFields(): string[] {
    return [];
  }

  /** Only show an empty card if loading takes a moment. Otherwise it would flash and the tabs would jump. */
  override onBeforeRender(): void {
    super.onBeforeRender();
    if (this._rendered || !this.model || getRecordName(this.model)) return;
    this.el.classList.add('hide');
    this.#appearSoon();
  }

  // Children

  override getViewDefs(options: DetailViewOptions): ViewDefinition[] {
    const { module = '', openEditScreen } = options;
    this.checkTabsVisibility(module);
    return [
      {
        viewId: 'detail',
        view: app.componentRegistry.getViewClass({ baseType: 'record-card', module }),
        module,
        overlayTarget: this.el,
        openEditScreen,
      },
      {
        viewId: 'tabs',
        view: app.componentRegistry.getViewClass('switch-container'),
        className: 'view__detail-tabs',
        template: 'detail-view-tabs',
        viewSwitcher: SwitchContainerView.SwitcherTypes.TABS,
        views: this.getTabViews(options),
      },
    ];
  }

  /** Removes tabs that are empty for all records of the module. */
  checkTabsVisibility(module: string): void {
    const { subpanels = [] } = app.contextMetaManager.getContextMeta('detail', module) ?? {};
    this.isRelatedRecsVisible &&= subpanels.length > 0;
    const hasStream = app.metadata.getModule(module)?.activityStreamEnabled;
    this.isActivityStreamVisible &&= Boolean(app.supportedFeatures.activities && hasStream);
  }

  /** The tabs in order. Screens of single modules can add their own. */
  getTabViews(options: ContainerViewOptions): ViewDefinition[] {
    return compact([
      this.isRecSummaryVisible && this.getRecSummaryViewDef(options),
      this.isRelatedRecsVisible && this.getRelatedRecsViewDef(options),
      this.isDashboardsTabVisible && this.getDashboardsDef(options),
      this.isActivityStreamVisible && this.getActivityStreamViewDef(options),
    ]);
  }

  getRecSummaryViewDef({ module }: ContainerViewOptions): ViewDefinition {
    return {
      viewId: 'recordsummary',
      title: 'LBL_DETAILS',
      view: app.componentRegistry.getViewClass({ baseType: 'record-summary', module }),
      module,
    };
  }

  getRelatedRecsViewDef({ module, modelId }: ContainerViewOptions): ViewDefinition {
    return {
      viewId: 'relatedrecs',
      title: 'LBL_DETAIL_RELATED',
      view: app.componentRegistry.getViewClass('related-records'),
      module,
      modelId,
    };
  }

  /** The dashboards for records of the module. Without any, the tab is hidden. */
  getDashboardsDef({ module, modelId }: ContainerViewOptions): ViewDefinition | undefined {
    const dashboards = app.tarvo.dashboards.getDashboards({ module });
    if (!dashboards.length) return undefined;
    const { enabled, recordDashboardsEnabled } = app.config.dashboards;
    if (!enabled || !recordDashboardsEnabled) return undefined;
    return {
      viewId: 'recdashboard',
      title: 'LBL_DASHBOARDS',
      view: app.componentRegistry.getViewClass('switch-container'),
      className: 'dashboard-record',
      viewSwitcher: SwitchContainerView.SwitcherTypes.DROPDOWN,
      context: new Context({ module }),
      views: dashboards.map((dashboard) => ({
        viewId: dashboard.id,
        title: app.lang.get(String(dashboard.get('name')), module),
        view: AreaPartView,
        part: { baseType: 'dashboard' },
        dashboardId: dashboard.id,
        parentModule: module,
        parentModelId: modelId,
      })),
    };
  }

  getActivityStreamViewDef({ context }: ContainerViewOptions): ViewDefinition {
    return {
      viewId: 'activities',
      title: 'LBL_ACTIVITY_STREAM',
      view: AreaPartView,
      part: { baseType: 'list', module: 'Activities' },
      module: 'Activities',
      dashletName: 'activitystream-dashlet',
      parentModel: context?.get('model'),
    };
  }

  get tabs(): SwitchContainerView | undefined {
    const { tabs } = this.viewRefs;
    return tabs instanceof SwitchContainerView ? tabs : undefined;
  }

  /**
   * On a low screen, the card scrolls out of view. Another tab then starts right below the tab bar, not at the last
   * tab's scroll position.
   */
  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const showTop = () => {
      // The first tab opens together with the screen, which starts at the top.
      if (!this._rendered) return;
      this.el.scrollTop = Math.min(this.el.scrollTop, child.el.offsetTop);
    };
    return { ...super.getChildViewEvents(child), 'views:switch': showTop };
  }

  // Data

  /**
   * Loads the record once for all child views. They show the progress and errors themselves, and the user can leave
   * without waiting.
   */
  override async loadData({ partialLoad, ...options }: ReloadOptions = {}): Promise<unknown> {
    if (partialLoad) return this.#reloadTabs(options);
    if (options.forceFetch) this.context.resetLoadFlag();
    // The record appears with its first comments and guests. The others follow.
    const apiOptions = this.#isOpened ? undefined : { needsWholeCollections: false };
    this.#isOpened = true;
    return super
      .loadData({ backgroundSync: true, apiOptions, ...options, forceFetch: false })
      .catch(() => {});
  }

  readonly #onLoaded = (model: Model, _answer: unknown, { apiOptions }: SyncSettings = {}): void => {
    if (apiOptions?.needsWholeCollections !== false) return;
    // The record can only be loaded again when this load has ended.
    this.listenToOnce(model, 'data:sync:complete', () => this.#loadRest());
  };

  /** Without a connection, the device may have shown only some values. */
  #loadRest(): void {
    const { model } = this;
    if (!model || !isOnline()) return;
    const lists = Object.keys(model.getCollectionFields(model.attributes));
    const isOpen = lists.some((name) => model.getRecords(name)?.hasMoreRecords());
    if (isOpen || ComingValues.of(model).isPart) model.fetch({ backgroundSync: true });
  }

  override onAfterShow(): void {
    super.onAfterShow();
    // The connection may have returned while the user was on another screen, or on one above this.
    this.#loadRest();
  }

  /** Only reloads the tabs. The screen that saved the record passes on the record itself. */
  async #reloadTabs(options: ReloadOptions): Promise<unknown> {
    const viewId = this.tabs?.currentView?.options.viewId;
    this.tabs?.resetLoadedState(this.partialLoadViewIds);
    const isOnShow = typeof viewId === 'string' && this.partialLoadViewIds.includes(viewId);
    return isOnShow ? this.tabs?.reloadCurrentView(options) : undefined;
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      // The connection may have been lost before everything was loaded.
      'network:changed': () => this.#loadRest(),
    };
  }

  override bindDataChange(): void {
    if (!this.model) return;
    this.listenTo(this.model, 'sync change:is_escalated', this.#showEscalation);
    this.listenTo(this.model, 'sync data:sync:error', () => this.#appearSoon.flush());
    this.listenTo(this.model, 'sync', this.#onLoaded);
  }

  #showEscalation(): void {
    const isEscalated = isOn(this.model?.get('is_escalated'));
    this.tabs?.$viewContainer?.toggleClass('record-escalated', isEscalated);
  }
}
