import { defaultsDeep, isEqual } from 'lodash-es';
import type { DashletEntry, DashletSettings } from '../../app/dashboards/dashlet-entry';
import { dashletTypes } from '../../app/dashboards/dashlet-types';
import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import type { AsyncBucket } from '../../app/stores/bucket';
import { isOnline } from '../../app/utils/connection';
import { buildRoute, type RouteWishes } from '../../app/utils/routes';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField, ViewMetadata } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { LatestLoad } from '../../framework/utils/latest-load';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import type { SearchBoxView } from '../../views/filters/search-box-view';
import { type DashletState, findDashletState, storeDashletState, type Visibility } from './dashlet-states';
import { ExplainedError } from './explained-error';

export interface DashletViewOptions extends SwitchContainerOptions {
  /** The dashlet as its dashboard has it. */
  meta?: ViewMetadata & DashletEntry;
  /** Its type, where the settings don't say it. */
  dashletName?: string;
  dashboardId?: string;
  /** The record on whose dashboard it stands ... */
  parentModel?: TarvoBean;
  /** ... and what loads that where it is still missing. */
  readParent?: () => Promise<unknown> | undefined;
  isSearchEnabled?: boolean;
}

/** A button in the bar over a dashlet. */
export interface DashletAction {
  /** Path of the icon in the configuration. */
  icon: string;
  /** Key of the text that a screen reader speaks. */
  label: string;
  handler: (event: JQuery.ClickEvent) => void;
}

export interface RouteTarget {
  model: TarvoBean;
  hash: RouteWishes;
}

/** What stands in the place of a dashlet's content. */
export type DashletNotice = 'loading' | 'empty' | 'failed';

interface ViewState {
  /** Unset where there is no such choice. */
  visibility?: Visibility;
  /** The values of the filters in the bar ... */
  filters: TarvoBean;
  /** ... and the fields with which they are chosen, by name. */
  filtersDef: Record<string, ViewField>;
}

/**
 * What every dashlet has: a title, a bar of filters and buttons whose choices are remembered, and notices while there
 * is no content. One that loads data of its own does so with `loadContent`; one that is made of other views names
 * them in `getViewDefs`.
 */
export class DashletView extends SwitchContainerView {
  /** By this mark `app.customizationApi` knows the dashlets of extensions. */
  static readonly isDashlet = true;

  declare options: DashletViewOptions;
  declare meta: ViewMetadata & DashletEntry;
  override className = 'dashlet';
  title = '';
  /** Stands after the title in the header. */
  dataTitle = '';
  /** What the server says of the type, tabs and filters for example. */
  dashletParams: ViewMetadata = {};
  /** The user may choose between their own records and those of their teams. */
  isManager = false;
  /** What that choice is called. */
  visibilityLabels: Record<Visibility, string> = {
    user: 'LBL_MOBILE_MY_ITEMS',
    group: 'LBL_MOBILE_TEAM_ITEMS',
  };
  isStateDisabled = false;
  isSearchEnabled = false;
  /** Class of the element that holds the bar; without one the dashlet itself does. */
  dashletOptionsCss = '';
  dashletOptionsTpl = 'dashlet-options';
  dashletActions: DashletAction[] = [];
  declare viewState: ViewState;
  /** Where data is kept for the time without a connection, while offline mode is on. */
  cacheStorage?: AsyncBucket;
  notice?: DashletNotice;
  searchBox?: SearchBoxView;
  readonly #load = new LatestLoad();
  readonly #requests = new Set<number>();
  /** What the user had chosen when the content on show was loaded. */
  #shownChoice?: object;
  #failureText = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .visibility-switcher__btn': this.onChangeVisibilityClick,
      'click .dashlet-options__action': this.onDashletActionClick,
      'click .dashlet-options__search': () => this.searchBox?.showSearch(),
      'click .dashlet-notice__retry': () => this.#loadAgain(),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    const followConnection = () => {
      if (isOnline() && this.isDue) this.#loadAgain();
    };
    return { ...super.globalEvents(), 'network:changed': followConnection };
  }

  override initialize(options: DashletViewOptions): void {
    const { id = '', view, context }: Partial<DashletEntry> = options.meta ?? {};
    const name = options.dashletName ?? view?.type ?? '';
    const settings: DashletSettings = defaultsDeep(
      structuredClone({ ...view }),
      dashletTypes[name]?.defaults,
    );
    options.meta = { id, context, view: settings };
    if (app.offlineEnabled) this.cacheStorage = app.tarvo.dashboards.cacheDashletStore;
    this.dashletParams = this.readParams(settings, name);
    this.title = app.tarvo.dashboards.getDashletTitle(settings);
    super.initialize(options);
    this.initDashletOptions();
    if (options.isSearchEnabled ?? this.isSearchEnabled) this.#addSearchBox();
  }

  /** Describes what the dashlets of the type have in common. */
  readParams({ module }: DashletSettings, name: string): ViewMetadata {
    return app.metadata.getView(module, name) ?? {};
  }

  get settings(): DashletSettings {
    return this.meta.view;
  }

  /** Label key of the title. The class is asked, without a dashlet being made. */
  getTitle({ label = '' }: DashletSettings): string {
    return label;
  }

  // What the user chooses

  initDashletOptions(): void {
    const state = this.#findState();
    this.viewState = {
      visibility: state?.visibility ?? toVisibility(this.settings.visibility),
      filters: app.data.createBean('Filters'),
      filtersDef: {},
    };
    this.updateFiltersViewState(state);
    this.listenTo(this.viewState.filters, 'change', this.onFilterChange);
    this.$el.toggleClass('has-dashlet-options', this.dashletOptionsEnabled());
  }

  /** Fills `viewState` with the filters that the dashlet has, and the values from the last time. */
  updateFiltersViewState(_state?: DashletState): void {}

  /** What the user has chosen. The content answers it: that of another choice must not stand below. */
  getChoice(): object {
    const { visibility, filters } = this.viewState;
    return { visibility, filters: filters.toJSON() };
  }

  get myItemsOnly(): boolean {
    return this.viewState.visibility === 'user';
  }

  /** Whether there is anything for the bar. */
  dashletOptionsEnabled(): boolean {
    const { visibility, filtersDef } = this.viewState;
    const hasFilters = Object.keys(filtersDef).length > 0;
    return (
      hasFilters || this.dashletActions.length > 0 || Boolean(this.isManager && visibility) || this.hasSearch
    );
  }

  onFilterChange(): void {
    this.saveState();
    this.loadData({ forceFetch: true });
  }

  onChangeVisibilityClick(event: JQuery.ClickEvent): void {
    event.stopPropagation();
    const { value } = event.currentTarget.dataset;
    if (value === this.viewState.visibility) return;
    for (const button of this.$('.visibility-switcher__btn').get()) {
      button.classList.toggle('active', button === event.currentTarget);
      button.ariaPressed = String(button === event.currentTarget);
    }
    this.changeVisibility(value);
  }

  changeVisibility(visibility: Visibility): void {
    this.viewState.visibility = visibility;
    this.saveState();
    this.loadData({ forceFetch: true });
  }

  onDashletActionClick(event: JQuery.ClickEvent): void {
    event.stopPropagation();
    this.dashletActions[Number(event.currentTarget.dataset.index)]?.handler.call(this, event);
  }

  saveState(): void {
    if (this.isStateDisabled) return;
    const { visibility, filters } = this.viewState;
    storeDashletState({ ...this.#place, visibility, filters: filters.toJSON() });
  }

  #findState(): DashletState | undefined {
    return this.isStateDisabled ? undefined : findDashletState(this.#place);
  }

  get #place() {
    return { dashboardId: this.options.dashboardId, dashletId: this.meta.id };
  }

  // The search box

  get hasSearch(): boolean {
    return this.searchBox !== undefined;
  }

  #addSearchBox(): void {
    const name = app.componentRegistry.getViewClass('search-box');
    if (!name) return;
    const { module, context } = this;
    const searchBox = app.view.createView({ name, module, context });
    this.listenTo(searchBox, 'search:text', this.onSearch);
    this.searchBox = searchBox;
  }

  onSearch(_text: string): void {}

  // Drawing

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.dashletOptionsEnabled()) this.renderDashletOptions();
    this.#drawNotice();
  }

  renderDashletOptions(): void {
    const $host = this.getDashletOptionsHostEl();
    // The search box keeps its text.
    this.searchBox?.$el.detach();
    $host.children('.dashlet-options').remove();
    $host.prepend(app.template.render(this.dashletOptionsTpl, this));
    for (const field of this.fields.values()) this._renderField(field);
    if (!this.searchBox) return;
    if (!this.searchBox._rendered) this.searchBox.render();
    $host.find('.dashlet-search').append(this.searchBox.el);
  }

  getDashletOptionsHostEl(): JQuery {
    return this.dashletOptionsCss ? this.$(`.${this.dashletOptionsCss}`).first() : this.$el;
  }

  // Loading

  /**
   * Loads what the dashlet shows and has it drawn, with a notice while there is nothing to see for what the user has
   * chosen. `show` answers false when the data is empty. Of several loads the latest counts, and a failure never reaches
   * the caller.
   *
   *     loadData() {
   *       return this.loadContent(() => this.apiCall('read', url), (answer) => this.#draw(answer));
   *     }
   */
  async loadContent<Data>(load: () => Promise<Data>, show: (data: Data) => unknown): Promise<void> {
    if (!isEqual(this.#shownChoice, this.getChoice())) this.showNotice('loading');
    try {
      const data = await this.#load.run(load);
      if (data === undefined || this.disposed) return;
      const hasContent = show(data) !== false;
      this.#shownChoice = hasContent ? this.getChoice() : undefined;
      this.showNotice(hasContent ? undefined : 'empty');
    } catch (error) {
      this.showFailure(error);
    }
  }

  /** Says in the dashlet's place that it could not be loaded, and why. */
  showFailure(error: unknown): void {
    if (this.disposed) return;
    logError(`Failed to load the dashlet "${this.title}": `, error);
    this.#shownChoice = undefined;
    this.#failureText = error instanceof ExplainedError ? error.message : explainFailure(error);
    this.showNotice('failed');
  }

  /** The content could not be loaded, or not the latest. */
  get isDue(): boolean {
    return this.notice === 'failed';
  }

  async #loadAgain(): Promise<void> {
    try {
      await this.options.readParent?.();
      await this.loadData({ forceFetch: true });
    } catch (error) {
      this.showFailure(error);
    }
  }

  showNotice(notice?: DashletNotice): void {
    this.notice = notice;
    if (this._rendered) this.#drawNotice();
  }

  #drawNotice(): void {
    this.$el.children('.dashlet-notice').remove();
    this.$el.toggleClass('dashlet--without-content', this.notice !== undefined);
    if (!this.notice) return;
    this.$el.append(
      app.template.render('dashlet-notice', { [this.notice]: true, failureText: this.#failureText }),
    );
  }

  /** Sends a request that ends when the user leaves the dashlet. */
  async apiCall(method: RequestMethod, url: string, data?: unknown): Promise<unknown> {
    const request = app.api.callAsync(method, url, data);
    const uid = request.requestId ?? 0;
    this.#requests.add(uid);
    try {
      return await request;
    } finally {
      this.#requests.delete(uid);
    }
  }

  override abortActiveRequests(): boolean {
    const isLoading = this.#load.isRunning || this.#requests.size > 0;
    // First the load: then nobody hears that its requests have failed.
    this.#load.drop();
    for (const uid of this.#requests) app.api.abortRequest(uid);
    return super.abortActiveRequests() || isLoading;
  }

  // Opening a record

  /** A record that is opened from a record's dashboard comes up over it. */
  buildRecordRoute({ model, hash }: RouteTarget): string {
    const record = [model.module, model.id].join('/');
    if (!this.routePrefix) return buildRoute(model, { hash });
    return [this.routePrefix, record, ...(hash.action ? [hash.action] : [])].join('/');
  }

  /** The address below which records open; empty where they open by themselves. */
  get routePrefix(): string {
    const { parentModel, dashboardId, isRootScreen } = this.options;
    if (app.controller.getScreenContext().parentDashboardId && isRootScreen) {
      return app.controller.getScreenContextRoot();
    }
    if (!parentModel || !dashboardId) return '';
    return [parentModel.module, parentModel.id, 'Dashboards', dashboardId, this.meta.id].join('/');
  }

  // Life on the dashboard

  /** The user has opened the dashlet from its tile. */
  onInvokedFromDashboard(): void {}

  /** The user has tapped the button in the header, which a dashlet asks for with `rightMenu` in its `headerConfig`. */
  createNew?(): void;

  /** The user leaves the dashlet. */
  onBeforeHide(): void {}

  override onDetachFromDom(): void {
    this.onBeforeHide();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.searchBox?.dispose();
    super._dispose();
  }
}

function toVisibility(value: unknown): Visibility | undefined {
  return value === 'user' || value === 'group' ? value : undefined;
}
