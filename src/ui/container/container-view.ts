import type { EventHandler, EventMap } from 'backbone';
import { defaults, isFunction, isUndefined, omitBy } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import { askWhetherToLeave, type LeaveQuestion } from '../../app/screens/leave-check';
import type { ScreenComponent } from '../../app/screens/screen-layout';
import { app } from '../../framework/app';
import { callAndGoOn, callSafely } from '../../framework/call-safely';
import type { LoadOptions } from '../../framework/components/load-context';
import type { NewViewOptions } from '../../framework/components/view-manager';
import type { Context } from '../../framework/records/context';
import { TarvoView } from '../tarvo-view';
import type { ContainerViewOptions, ViewAction, ViewDefinition, ViewSlot } from './view-definition';

type Visit = (child: TarvoView, index: number) => void;

declare module '../../framework/components/view-manager' {
  interface ViewManager {
    /** A base class for extensions. */
    ContainerView: typeof ContainerView;
  }
}

/** A view made of other views, which are created from definitions. Passes lifecycle events on to them. */
export class ContainerView extends TarvoView {
  declare options: ContainerViewOptions;
  _viewDefs: ViewDefinition[] = [];
  /** The children, in the order of their definitions. */
  _views: ViewSlot[] = [];
  /** The children by id. */
  viewRefs: Record<string, TarvoView> = {};
  /** The element for the children, if the subclass sets one. */
  $viewContainer?: JQuery;
  #isOnShow = false;

  override initialize(options: ContainerViewOptions): void {
    this.initViewDefs(options);
    super.initialize(options);
  }

  // Definitions

  /**
   * Sets the definitions. A subclass whose children change calls it again. Children that are still defined are kept.
   */
  initViewDefs(options: ContainerViewOptions): void {
    const { isRootScreen, isRecordScreen } = options;
    const place = omitBy({ isRootScreen, isRecordScreen }, isUndefined);
    const former = this.getViews();
    this._viewDefs = this.getViewDefs(options);
    for (const definition of this._viewDefs) {
      Object.assign(definition, place, { viewId: definition.viewId ?? definition.name });
    }
    this._views = this._viewDefs.map(({ viewId }) => this.viewRefs[viewId ?? '']);
    for (const child of former) if (!this._views.includes(child)) child.dispose();
  }

  /** The definitions of the children. At this point the container has only its options, no context or record. */
  getViewDefs({ views = [] }: ContainerViewOptions): ViewDefinition[] {
    return views;
  }

  // Children

  override getViews(): TarvoView[] {
    return this._views.filter((child) => child !== undefined);
  }

  getViewById(id: string): TarvoView | undefined {
    return this.getViews().find((child) => child.options.viewId === id);
  }

  getViewIndex(child: TarvoView): number {
    return this._views.indexOf(child);
  }

  /** Creates the child for a definition. A definition that is new to the container is added at the end. */
  createView(definition: ViewDefinition): TarvoView {
    const options = defaults({ ...definition }, this.#getSharedOptions(definition));
    // Every view of the app extends TarvoView.
    const child = app.view.createView(options) as TarvoView;
    if (!this._viewDefs.includes(definition)) this._viewDefs.push(definition);
    this._views[this._viewDefs.indexOf(definition)] = child;
    if (definition.viewId) this.viewRefs[definition.viewId] = child;
    this.listenTo(child, 'component:action', this.propagateComponentAction);
    this.setChildDataView(child);
    this.bindViewEvents(child);
    if (this.#isOnShow && this._getViewsForAction('bind_global_events').includes(child)) {
      child.bindGlobalEvents();
    }
    this.trigger('container:view:create', child);
    return child;
  }

  /** The options that a child gets from its container, unless its definition overrides them. */
  #getSharedOptions(definition: ViewDefinition): NewViewOptions {
    const { module, dataView } = this;
    const { data } = this.options;
    return { name: definition.view, context: this.getViewContext(definition), module, dataView, data };
  }

  /** Returns the child with this id, and creates it if needed. */
  createViewById(id: string, { forceCreation = false } = {}): TarvoView {
    const present = this.getViewById(id);
    if (present && !forceCreation) return present;
    const definition = this._viewDefs.find(({ viewId }) => viewId === id);
    if (!definition) throw new Error(`No view is defined as "${id}" in ${this}`);
    present?.dispose();
    return this.createView(definition);
  }

  getViewContext({ context }: ViewDefinition): Context | undefined {
    return context ?? this.context;
  }

  /** The child's events that the container listens to. A subclass adds its own to the inherited ones. */
  getChildViewEvents(_child: TarvoView): Record<string, EventHandler> {
    return { 'view:dispose': this.#forgetView };
  }

  bindViewEvents(child: TarvoView): void {
    this.listenTo(child, this.getChildViewEvents(child));
  }

  #forgetView(child: TarvoView): void {
    this.getViewHolderEl(child).remove();
    const index = this.getViewIndex(child);
    if (index >= 0) this._views[index] = undefined;
    for (const [id, each] of Object.entries(this.viewRefs)) if (each === child) delete this.viewRefs[id];
  }

  override setDataView(name: string | null): void {
    super.setDataView(name);
    this._eachView((child) => child.setDataView(name));
  }

  setChildDataView(child: TarvoView): void {
    child.setDataView(this.dataView ?? null);
  }

  // Steps that all or some children take

  _eachView(visit: Visit, slots = this._views): void {
    slots.forEach((child, index) => {
      if (child) visit.call(this, child, index);
    });
  }

  /** If a child fails, the others still take the step, and so does the container. */
  _performViewsAction(visit: Visit, action: ViewAction): void {
    const visitSafely: Visit = (child, index) => callAndGoOn(() => visit.call(this, child, index));
    this._eachView(visitSafely, this._getViewsForAction(action));
  }

  /** The children that take part in a step. */
  _getViewsForAction(_action: ViewAction): ViewSlot[] {
    return this._views;
  }

  // Drawing

  override onBeforeRender(): void {
    super.onBeforeRender();
    // Detach the children first, or they lose their events when the container's markup is replaced.
    this._eachView((child) => child.getViewContainer().detach());
    if (this.template !== app.template.empty) return;
    this._viewDefs.forEach((definition, index) => {
      if (!this._views[index]) this.createView(definition);
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this._performViewsAction((child) => this.renderView(child), 'onAfterRender');
  }

  /** Renders a child at its placeholder in the template, or else after the others. */
  renderView(child: TarvoView): void {
    const $holder = this.getViewHolderEl(child);
    if (!$holder.length) (this.$viewContainer ?? this.$el).append(child.getViewContainer());
    else if (child._rendered) $holder.replaceWith(child.getViewContainer());
    else child.setElement($holder);
    child.render();
    child.$el.removeClass('view-holder-hide');
  }

  /** The placeholder of a child in the container's markup. */
  getViewHolderEl(child: TarvoView): JQuery {
    // Use the same selector for all children, so that the browser parses it only once.
    return this.$('[view-cid]').filter((_index, holder) => holder.getAttribute('view-cid') === child.cid);
  }

  // Lifecycle

  override onAppPause(): void {
    this._eachView((child) => child.onAppPause());
    super.onAppPause();
  }

  override onAppResume(): void {
    this._eachView((child) => child.onAppResume());
    super.onAppResume();
  }

  override bindGlobalEvents(): void {
    this.#isOnShow = true;
    this._performViewsAction((child) => child.bindGlobalEvents(), 'bind_global_events');
    super.bindGlobalEvents();
  }

  override unbindGlobalEvents(): void {
    this.#isOnShow = false;
    this._performViewsAction((child) => child.unbindGlobalEvents(), 'unbind_global_events');
    super.unbindGlobalEvents();
  }

  override onAfterShow(): void {
    this._performViewsAction((child) => child.onAfterShow(), 'onAfterShow');
    // The screen itself may load right after it appears. Then there is nothing left to resume.
    queueMicrotask(() => this._performViewsAction((child) => this.#resumeLoad(child), 'onAfterShow'));
    super.onAfterShow();
  }

  /** Resumes a load that was aborted when the user left the screen. The child itself reports errors. */
  #resumeLoad(child: TarvoView): void {
    if (child._dataObsolete) this._loadView(child, { forceFetch: true }).catch(() => {});
  }

  override onDetachFromDom(): void {
    this.unbindGlobalEvents();
    this.abortActiveRequests();
    this._performViewsAction((child) => child.onDetachFromDom(), 'onDetachFromDom');
    super.onDetachFromDom();
  }

  override abortActiveRequests(): boolean {
    let hasAborted = false;
    this._performViewsAction((child) => {
      if (!child.abortActiveRequests()) return;
      child._dataObsolete = true;
      hasAborted = true;
    }, 'abort_requests');
    return hasAborted;
  }

  /** Loads all children at once. */
  override loadData(options?: LoadOptions): Promise<unknown> {
    return Promise.all(this.getViews().map((child) => this._loadView(child, options)));
  }

  _loadView(child: ViewSlot, options?: LoadOptions): Promise<unknown> {
    if (!child) return Promise.resolve();
    const loading = child.loadData(options);
    child._dataObsolete = false;
    return loading;
  }

  protected override _dispose(): void {
    super._dispose();
    this._performViewsAction((child) => child.dispose(), 'dispose_children');
    this._views = [];
    this._viewDefs = [];
    this.viewRefs = {};
    this.$viewContainer = undefined;
  }

  // Requests from the screen

  /** Collects the header settings of the children. Later ones override earlier ones. */
  headerConfig(config: HeaderConfig = {}): HeaderConfig {
    let current = config;
    for (const child of this._getViewsForAction('header_config')) {
      if (child) current = { ...current, ...this.#getWish(child, current) };
    }
    return current;
  }

  #getWish(child: ScreenComponent, config: HeaderConfig): HeaderConfig | undefined {
    const { headerConfig } = child;
    if (!isFunction(headerConfig)) return headerConfig;
    return callSafely(`headerConfig of ${child}`, () => headerConfig.call(child, config, this));
  }

  /** Offers an action to the children, one after the other, then to the container itself. */
  override handleComponentAction(handlerName: string, options?: unknown): unknown {
    for (const child of this._getViewsForAction('handle_component_action')) {
      const answer = child?.handleComponentAction(handlerName, options);
      if (answer) return answer;
    }
    return super.handleComponentAction(handlerName, options);
  }

  onBeforeLeave(question: LeaveQuestion): void {
    askWhetherToLeave(this.getViews(), question);
  }

  // For extensions

  /** Triggers events of a child on the container, too. */
  proxyEvents(childOrId: TarvoView | string, names: string | string[]): void {
    const child = typeof childOrId === 'string' ? this.getViewById(childOrId) : childOrId;
    const toProxy = (name: string) => [name, (...args: unknown[]) => this.trigger(name, ...args)];
    const proxies: EventMap = Object.fromEntries([names].flat().map(toProxy));
    if (child) this.listenTo(child, proxies);
  }

  /** Disposes a child. The next render of the container creates a new one in its place. */
  deleteView(child: TarvoView, { forceRender = false } = {}): void {
    child.dispose();
    if (forceRender) this.render();
  }
}
