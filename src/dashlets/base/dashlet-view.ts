import { defaultsDeep, isEmpty, isEqual, omitBy, pickBy } from 'lodash-es';
import type { DashletEntry, DashletSettings } from '../../app/dashboards/dashlet-entry';
import { dashletTypes } from '../../app/dashboards/dashlet-types';
import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import type { AsyncBucket } from '../../app/stores/bucket';
import { isOnline } from '../../app/utils/connection';
import { buildRoute, type RouteWishes } from '../../app/utils/routes';
import { toChoices } from '../../fields/enum/choices';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField, ViewMetadata } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { LatestLoad } from '../../framework/utils/latest-load';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import { keepFocus } from '../../ui/keep-focus';
import type { SearchBoxView } from '../../views/filters/search-box-view';
import { type DashletState, findDashletState, storeDashletState, type Visibility } from './dashlet-states';
import { ExplainedError } from './explained-error';

export interface DashletViewOptions extends SwitchContainerOptions {
  /** The dashlet's entry on its dashboard. */
  meta?: ViewMetadata & DashletEntry;
  /** The dashlet's type, if the settings don't contain it. */
  dashletName?: string;
  dashboardId?: string;
  /** The id of the dashlet's entry. */
  dashletId?: string;
  /** The record that the dashboard belongs to ... */
  parentModel?: TarvoBean;
  /** ... and a function that loads the record if it is missing. */
  readParent?: () => Promise<unknown> | undefined;
  isSearchEnabled?: boolean;
}

/** A button in the toolbar of a dashlet. */
export interface DashletAction {
  /** The path of the icon in the configuration. */
  icon: string;
  /** The label key of the text for screen readers. */
  label: string;
  handler: (event: JQuery.ClickEvent) => void;
}

export interface RouteTarget {
  model: TarvoBean;
  hash: RouteWishes;
}

interface AnswerCallbacks {
  success?(answer: unknown): void;
  error?(error: HttpError): void;
  complete?(): void;
}

export interface AlertChoice {
  closeAll?: boolean;
  alertId?: string | string[];
}

/** A notice that replaces the dashlet's content. */
export type DashletNotice = 'loading' | 'empty' | 'failed';

/** What the toolbar offers, and what the user has chosen there. */
class ViewState {
  /** Not set if the dashlet doesn't offer this choice. */
  visibility?: Visibility;
  /** The values of the filters in the toolbar ... */
  filters = app.data.createBean('Filters');
  /** ... and their fields, by name. */
  filtersDef: Record<string, ViewField> = {};

  constructor(visibility?: Visibility) {
    this.visibility = visibility;
  }

  get myItemsOnly(): boolean {
    return this.visibility === 'user';
  }

  /** Extensions may set it together with the visibility. */
  set myItemsOnly(isOwn: boolean) {
    if (isOwn !== this.myItemsOnly) this.visibility = isOwn ? 'user' : 'group';
  }
}

/** The same as plain values. */
export type Choices = Partial<Pick<ViewState, 'visibility' | 'filtersDef'>> & { filters?: Attributes };

/**
 * The base class of all dashlets. It provides a title, a toolbar with filters and buttons, and notices while there is
 * no content. It remembers what the user chooses in the toolbar. Dashlets that load their own data call `loadContent`.
 * Dashlets that consist of other views list them in `getViewDefs`.
 */
export class DashletView extends SwitchContainerView {
  /** `app.customizationApi` recognizes the dashlets of extensions by this flag. */
  static readonly isDashlet = true;

  declare options: DashletViewOptions;
  declare meta: ViewMetadata & DashletEntry;
  override className = 'dashlet';
  title = '';
  /** Text after the title in the header. */
  dataTitle = '';
  /** The server's settings for this type, for example tabs and filters. A subclass can have its own. */
  declare dashletParams: ViewMetadata;
  /** The user can choose between their own records and those of their teams. */
  isManager = false;
  /** The labels of that choice. */
  visibilityLabels: Record<Visibility, string> = {
    user: 'LBL_MOBILE_MY_ITEMS',
    group: 'LBL_MOBILE_TEAM_ITEMS',
  };
  isStateDisabled = false;
  /** False for content from elsewhere, which stays the same when records change. */
  showsRecords = true;
  isSearchEnabled = false;
  /** The class of the toolbar's container. If empty, the dashlet itself is the container. */
  dashletOptionsCss = '';
  dashletOptionsTpl = 'dashlet-options';
  dashletActions: DashletAction[] | null = [];
  declare viewState: ViewState;
  /** Caches the data for offline use, while offline mode is on. */
  cacheStorage?: AsyncBucket;
  notice?: DashletNotice;
  searchBox?: SearchBoxView;
  readonly #load = new LatestLoad();
  readonly #requests = new Set<number>();
  /** The values of the filters that apply until the user chooses others. */
  #presets: Attributes = {};
  /** The user's choices at the time when the visible content was loaded. */
  #shownChoice?: object;
  #failureText = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .visibility-switcher__btn': this.onChangeVisibilityClick,
      'click .dashlet-options_actions [data-index]': this.onDashletActionClick,
      'click .dashlet-options__search': () => this.searchBox?.showSearch(),
      'click .dashlet-notice__retry': () => this.#retry(),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    const followConnection = () => {
      if (isOnline() && this.isDue) this.#loadAgain();
    };
    return { ...super.globalEvents(), 'network:changed': followConnection };
  }

  /** If the connection has returned while the user was on another screen, the dashboard loads the content again. */
  override onAfterShow(): void {
    super.onAfterShow();
    if (isOnline() && this.isDue) this._dataObsolete = true;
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
    this.dashletParams ??= this.readParams(settings, name);
    this.title = app.tarvo.dashboards.getDashletTitle(settings);
    super.initialize(options);
    this.initDashletOptions();
    this.initDashletActions();
    this.$el.toggleClass('has-dashlet-options', this.dashletOptionsEnabled());
    if (options.isSearchEnabled ?? this.isSearchEnabled) this.#addSearchBox();
  }

  /** Returns the settings that all dashlets of this type share. */
  readParams({ module }: DashletSettings, name: string): ViewMetadata {
    return app.metadata.getView(module, name) ?? {};
  }

  get settings(): DashletSettings {
    return this.meta.view;
  }

  /** Returns the label key of the title. Static, because the app needs it before it creates the dashlet. */
  getTitle({ label = '' }: DashletSettings): string {
    return label;
  }

  // The user's choices

  initDashletOptions(): void {
    const state: Partial<DashletState> = this.getState() ?? {};
    this.viewState = new ViewState(state.visibility ?? toVisibility(this.settings.visibility));
    this.updateFiltersViewState(state);
    this.listenTo(this.viewState.filters, 'change', this.onFilterChange);
  }

  /** Sets the `dashletActions` that depend on the dashlet's settings. */
  initDashletActions(): void {}

  /** Fills `viewState` with the dashlet's filters and their saved values. At first, nothing is saved. */
  updateFiltersViewState(_state: Partial<DashletState>): void {}

  /** Sets the offered filters to what the user chose earlier, and the others to these values. */
  presetFilters(presets: Attributes): void {
    const { filters, filtersDef } = this.viewState;
    this.#presets = presets;
    const chosen = pickBy(this.getState()?.filters, (value, name) => isOffered(value, filtersDef[name]));
    filters.set({ ...presets, ...chosen }, { silent: true });
  }

  /** Returns the user's current choices. Content that was loaded for other choices must not stay visible. */
  getChoice(): object {
    return this.#choices;
  }

  /** Whether the visible content was loaded for the current choices. */
  get isContentCurrent(): boolean {
    return isEqual(this.#shownChoice, this.getChoice());
  }

  /** Whether the toolbar has anything to show. */
  dashletOptionsEnabled(): boolean {
    const { visibility, filtersDef } = this.viewState;
    const hasVisibility = Boolean(this.isManager && visibility);
    return !isEmpty(filtersDef) || !isEmpty(this.dashletActions) || hasVisibility || this.hasSearch;
  }

  onFilterChange(): void {
    this.saveState({ filters: this.viewState.filters.changedAttributes() || {} });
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
    this.saveState({ visibility });
    this.loadData({ forceFetch: true });
  }

  onDashletActionClick(event: JQuery.ClickEvent): void {
    event.stopPropagation();
    this.dashletActions?.[Number(event.currentTarget.dataset.index)]?.handler.call(this, event);
  }

  /**
   * Saves what the user has just chosen, or without arguments all current choices. Preset values aren't saved, because
   * they change with time: next month, the current quarter may be another one.
   */
  saveState({ visibility, filters }: Pick<DashletState, 'visibility' | 'filters'> = this.#choices): void {
    if (this.isStateDisabled) return;
    const saved = this.getState();
    storeDashletState({
      ...this.#place,
      visibility: visibility ?? saved?.visibility,
      filters: omitBy({ ...saved?.filters, ...filters }, (value, name) => value === this.#presets[name]),
    });
  }

  get #choices() {
    const { visibility, filters } = this.viewState;
    return { visibility, filters: filters.toJSON() };
  }

  /** What the user has chosen in this dashlet, or in another one. */
  getState(dashboardId = this.options.dashboardId, dashletId = this.meta.id): DashletState | undefined {
    return this.isStateDisabled ? undefined : findDashletState({ dashboardId, dashletId });
  }

  get #place() {
    return { dashboardId: this.options.dashboardId, dashletId: this.meta.id };
  }

  /** Shows these choices in the toolbar. They are neither saved nor loaded. */
  applyViewState({ filters, filtersDef, visibility }: Choices): void {
    if (filtersDef) this.viewState.filtersDef = filtersDef;
    if (visibility) this.viewState.visibility = visibility;
    this.viewState.filters.set({ ...filters }, { silent: true });
    if (this._rendered && this.dashletOptionsEnabled()) this.renderDashletOptions();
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

  // Rendering

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.dashletOptionsEnabled()) this.renderDashletOptions();
    this.#drawNotice();
  }

  renderDashletOptions(): void {
    const $host = this.getDashletOptionsHostEl();
    keepFocus($host, () => this.#drawDashletOptions($host));
  }

  #drawDashletOptions($host: JQuery): void {
    // Detach the search box so that it keeps its text.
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
   * Loads and shows the dashlet's data. A notice appears while there is no content for the user's choices. `show`
   * returns false if the data is empty. If several loads overlap, only the latest counts. Failures never reach the
   * caller.
   *
   * loadData() { return this.loadContent(() => this.apiCall('read', url), (answer) => this.#draw(answer)); }
   */
  async loadContent<Data>(load: () => Promise<Data>, show: (data: Data) => unknown): Promise<void> {
    if (!this.isContentCurrent) this.showNotice('loading');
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

  /** Replaces the content with an error message that gives the reason. */
  showFailure(error: unknown): void {
    if (this.disposed) return;
    logError(`Failed to load the dashlet "${this.title}": `, error);
    this.#shownChoice = undefined;
    this.#failureText = error instanceof ExplainedError ? error.message : explainFailure(error);
    this.showNotice('failed');
  }

  /** The content is missing or outdated because the last load failed. */
  get isDue(): boolean {
    return this.notice === 'failed';
  }

  #retry(): Promise<void> {
    return app.areas.tryAgain(() => this.#loadAgain());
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

  /** Sends a request that is canceled when the user leaves the dashlet. Extensions may pass callbacks. */
  apiCall(method: RequestMethod, url: string, data?: unknown, callbacks?: AnswerCallbacks): Promise<unknown> {
    const request = app.api.callAsync(method, url, data);
    const uid = request.requestId ?? 0;
    this.#requests.add(uid);
    const answer = request.finally(() => this.#requests.delete(uid));
    if (!callbacks) return answer;
    const { success, error = (failure) => app.error.handleHttpError(failure), complete } = callbacks;
    return answer.then(success, error).finally(complete);
  }

  override abortActiveRequests(): boolean {
    const isLoading = this.#load.isRunning || this.#requests.size > 0;
    // Drop the load before its requests are canceled, so that nothing reports them as failed.
    this.#load.drop();
    for (const uid of this.#requests) app.api.abortRequest(uid);
    return super.abortActiveRequests() || isLoading;
  }

  // Opening a record

  /** On a record's dashboard, other records open on top of it. */
  buildRecordRoute({ model, hash }: RouteTarget): string {
    const record = [model.module, model.id].join('/');
    if (!this.routePrefix) return buildRoute(model, { hash });
    return [this.routePrefix, record, ...(hash.action ? [hash.action] : [])].join('/');
  }

  /** The prefix of the URL under which records open. Empty if they open as separate screens. */
  get routePrefix(): string {
    const { parentModel, dashboardId, isRootScreen } = this.options;
    if (app.controller.getScreenContext().parentDashboardId && isRootScreen) {
      return app.controller.getScreenContextRoot();
    }
    if (!parentModel || !dashboardId) return '';
    return [parentModel.module, parentModel.id, 'Dashboards', dashboardId, this.meta.id].join('/');
  }

  // Dashboard callbacks

  /** Called when the user opens the dashlet from its tile. */
  onInvokedFromDashboard(): void {}

  /**
   * Called when the user taps the button in the header. A dashlet gets this button with `rightMenu` in its
   * `headerConfig`.
   */
  createNew?(): void;

  /** Called when the user leaves the dashlet. */
  onBeforeHide(): void {
    this.dismissDashletAlerts();
  }

  /** Closes the alerts with these ids, or all. A dashlet with alerts of its own closes them when it gets no options. */
  dismissDashletAlerts({ closeAll = false, alertId = [] }: AlertChoice = {}): void {
    if (closeAll) app.alert.dismissAll();
    else for (const id of [alertId].flat()) app.alert.dismiss(id);
  }

  override onDetachFromDom(): void {
    callAndGoOn(() => this.onBeforeHide());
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

/** Whether a saved choice still exists. Filters can be removed, and the server drops old quarters from their options. */
function isOffered(value: unknown, field?: ViewField): boolean {
  if (!field) return false;
  const choices = toChoices(field.options);
  return !choices.length || choices.some(([key]) => key === String(value));
}
