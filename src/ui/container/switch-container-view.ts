import { compact, isUndefined, omitBy, pick } from 'lodash-es';
import { promise } from '../../app/utils/promises';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import type { LoadOptions } from '../../framework/components/load-context';
import { View } from '../../framework/components/view';
import type { TarvoView } from '../tarvo-view';
import { ContainerView } from './container-view';
import { DropdownSwitcherView } from './dropdown-switcher-view';
import { PaginationSwitcherView } from './pagination-switcher-view';
import type { Switcher, SwitcherDescriptor, SwitchOptions } from './switcher';
import { TabSwitcherView } from './tab-switcher-view';
import type { ContainerViewOptions, ViewAction, ViewSlot } from './view-definition';

declare module '../component-registry' {
  interface ViewTypes {
    'switch-container': typeof SwitchContainerView;
  }
}

/** The properties that the creator of the container can set. */
const SETTINGS = [
  'activeIndex',
  'viewSwitcher',
  'omitSwitcherForOneView',
  'lazyRender',
  'lazyLoad',
  'loadViewOnSwitch',
  'activeTabStorageKey',
] as const;

export interface SwitchContainerOptions
  extends ContainerViewOptions,
    Partial<Pick<SwitchContainerView, (typeof SETTINGS)[number]>> {
  isRecordDashboard?: boolean;
}

/** Shows one of its views at a time, and lets the user choose which. */
export class SwitchContainerView extends ContainerView {
  static readonly SwitcherTypes = {
    TABS: TabSwitcherView,
    DROPDOWN: DropdownSwitcherView,
    PAGINATION: PaginationSwitcherView,
  };

  declare options: SwitchContainerOptions;
  override template = 'switch-container';
  /** Index of the first view to show, later of the visible view. */
  activeIndex?: number = 0;
  /** The type of switcher; after rendering, the switcher itself. */
  viewSwitcher?: SwitcherDescriptor | Switcher;
  omitSwitcherForOneView = true;
  /** Render a view only when it is first shown ... */
  lazyRender = true;
  /** ... and load it only then. */
  lazyLoad = true;
  /** Load a view every time it is shown. */
  loadViewOnSwitch = false;
  /** Storage key that remembers the visible view. */
  activeTabStorageKey = '';
  viewContainerCss = 'tabs__container';
  switcherCss = 'views__switcher';
  hiddenViewCss = 'hide-tab';
  currentView?: TarvoView;
  #descriptor?: SwitcherDescriptor;

  override initialize(options: SwitchContainerOptions): void {
    super.initialize(options);
    Object.assign(this, omitBy(pick(options, SETTINGS), isUndefined));
    const { store, name } = this.#getStoragePlace();
    const stored = Number(name ? app.settingsStore.getSetting({ store, name }) : undefined);
    // There may be fewer views than the last time.
    if (this._viewDefs[stored]) this.activeIndex = stored;
  }

  #getStoragePlace() {
    return { store: app.settingsStore.Stores.LAST_STATE, name: this.activeTabStorageKey };
  }

  // Drawing

  override onAfterRender(): void {
    if (this.#switcher) {
      this.#switcher.dispose();
      this.viewSwitcher = undefined;
    }
    this.createSwitcher();
    this.$viewContainer = this.$(`.${this.viewContainerCss}`).first();
    super.onAfterRender();
    this.renderSwitcher();
    if (this.currentView) this.#toggleView(this.currentView, true);
    else if (this.activeIndex !== undefined) this.switchView({ index: this.activeIndex, skipLoad: true });
  }

  /** Renders a view hidden. A view that was never shown is rendered when the user opens it. */
  override renderView(child: TarvoView): void {
    if (this.lazyRender && child !== this.currentView && !child._rendered) return;
    super.renderView(child);
    this.#toggleView(child, false);
  }

  #toggleView(child: TarvoView, isShown: boolean): void {
    child.getViewContainer().toggleClass(this.hiddenViewCss, !isShown);
  }

  // The switcher

  get #switcher(): Switcher | undefined {
    return this.viewSwitcher instanceof View ? this.viewSwitcher : undefined;
  }

  /** Creates the switcher of the current type. A subclass sets the type first. */
  createSwitcher(): void {
    if (!(this.viewSwitcher instanceof View)) this.#descriptor = this.viewSwitcher ?? this.#descriptor;
    this.viewSwitcher = undefined;
    const count = this._viewDefs.length;
    if (!this.#descriptor || !count || (count === 1 && this.omitSwitcherForOneView)) return;
    const { switcherType, options } =
      typeof this.#descriptor === 'function'
        ? { switcherType: this.#descriptor, options: {} }
        : this.#descriptor;
    const { isRecordDashboard = false, isRootScreen, isRecordScreen } = this.options;
    const switcher = app.view.createView({
      module: this.module,
      views: this._viewDefs.map(({ title, tabActions }, index) => ({ title, index, tabActions })),
      activeIndex: this.activeIndex,
      isRecordDashboard,
      ...omitBy({ isRootScreen, isRecordScreen }, isUndefined),
      ...options,
      name: switcherType,
    });
    this.listenTo(switcher, 'view:switch', this.onSwitchView);
    this.viewSwitcher = switcher;
  }

  renderSwitcher(): void {
    const switcher = this.#switcher;
    if (!switcher) return;
    switcher.render();
    this.$(`.${this.switcherCss}`).first().addClass(switcher.parentCss).append(switcher.el);
  }

  /** Shows a text next to a view's entry, such as a count. */
  updateSwitcherSubtitle(index: number, text: string | number): void {
    this.#switcher?.updateSubtext(index, text);
  }

  // Switching

  /** The user chose a view. */
  onSwitchView(options: SwitchOptions): void {
    this.switchView(options);
  }

  /** Shows another view, and loads it when its data is missing or outdated. */
  switchView(options: SwitchOptions): void {
    const { index, skipLoad, loadParams } = options;
    const former = this.currentView;
    const next = this._views[index] ?? this.#makeView(index);
    if (!next) return;
    this.currentView = next;
    if (!next._rendered) this.renderView(next);
    if (former) callAndGoOn(() => this.#leaveView(former));
    this.activeIndex = index;
    this.#toggleView(next, true);
    this.#describeView(next, index);
    next.bindGlobalEvents();
    if (this._rendered) callAndGoOn(() => next.onAfterShow());
    if (!skipLoad && (next._dataObsolete || this.loadViewOnSwitch)) {
      // The view itself reports errors.
      this._loadView(next, { forceFetch: true, ...loadParams }).catch(() => {});
    }
    if (this.activeTabStorageKey) app.settingsStore.setSetting({ ...this.#getStoragePlace(), value: index });
    this.#switcher?.syncActive(options);
    this._eachView((child) => this.stopListening(child, 'component:action'));
    this.listenTo(next, 'component:action', this.propagateComponentAction);
    this.trigger('views:switch', next, index);
  }

  /** A template can leave out the placeholder of a view. That view is created when it is first shown. */
  #makeView(index: number): TarvoView | undefined {
    const definition = this._viewDefs[index];
    const view = definition && this.createView(definition);
    if (view) view._dataObsolete = true;
    return view;
  }

  #leaveView(view: TarvoView): void {
    this.#toggleView(view, false);
    view.unbindGlobalEvents();
    if (view.abortActiveRequests()) view._dataObsolete = true;
  }

  /** Describes the view to screen readers. */
  #describeView({ el }: TarvoView, index: number): void {
    const { title } = this._viewDefs[index] ?? {};
    el.role = this.#switcher?.panelRole ?? null;
    el.ariaLabel = el.role && typeof title === 'string' ? app.lang.get(title, this.module) : null;
  }

  override bindViewEvents(child: TarvoView): void {
    super.bindViewEvents(child);
    this.listenTo(child, 'view:dispose', () => {
      if (child === this.currentView) this.currentView = undefined;
    });
  }

  // Data

  /** Loads the visible view now, and marks the others to load when they are shown. Never rejects. */
  override loadData(options?: LoadOptions): Promise<unknown> {
    this._eachView((child) => {
      child._dataObsolete = true;
    });
    const due = this.lazyLoad ? compact([this.currentView]) : this.getViews();
    return promise.allSettled(due.map((child) => this._loadView(child, options)));
  }

  /** Makes the views with these ids load again when they are next shown. */
  resetLoadedState(viewIds: string[]): void {
    for (const id of viewIds) {
      const child = this.getViewById(id);
      if (child) child._dataObsolete = true;
    }
  }

  /** Reloads the visible view. */
  reloadCurrentView(options?: LoadOptions): Promise<unknown> {
    return this._loadView(this.currentView, options);
  }

  // Lifecycle

  /** Hidden views don't get app events, and don't count as shown. */
  override _getViewsForAction(action: ViewAction): ViewSlot[] {
    if (action === 'bind_global_events') return [this.currentView];
    if (action === 'onAfterShow') return [this.currentView?._rendered ? this.currentView : undefined];
    return super._getViewsForAction(action);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#switcher?.onAfterShow();
  }

  override onDetachFromDom(): void {
    this.#switcher?.onDetachFromDom();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.#switcher?.dispose();
    this.currentView = undefined;
    super._dispose();
  }
}
