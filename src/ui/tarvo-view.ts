import { isEmpty, isEqual, result } from 'lodash-es';
import { closeKeyboard } from '../app/device/close-keyboard';
import type { Initiator } from '../app/screens/navigation-target';
import { app } from '../framework/app';
import type { DomEvents } from '../framework/components/element-owner';
import { View, type ViewOptions } from '../framework/components/view';
import type { ViewField } from '../framework/metadata/metadata-types';
import type { Context } from '../framework/records/context';
import type { TarvoBean } from '../framework/records/tarvo-bean';
import { urlHasProtocolRegExp } from '../framework/utils/urls';
import type { ComponentAction } from './component-actions';
import type { ViewName } from './component-registry';
import { addVibration } from './dom-vibration';
import type { TouchScroller } from './scrolling/touch-scroller';
import {
  getConditionalFields,
  getContextFields,
  getFirstPanelFields,
  getFullFieldList,
  type ViewsByValue,
} from './view-field-lists';

/** Lifecycle steps at which the code that opens a screen can add its own handler. */
export type LifecycleStep = 'onBeforeRender' | 'onAfterRender' | 'onAfterShow' | 'onDetachFromDom';

/**
 * Handles a lifecycle step for the views of a screen, one after the other. It is removed as soon as it returns true,
 * or a promise of true.
 */
export type OneShotHandler = (view: TarvoView) => unknown;

/** The data shared by all views of a screen. */
export type ScreenData = { [Step in LifecycleStep]?: OneShotHandler } & { [member: string]: unknown };

/** The options of the app's views: the properties of the screen's definition, plus these. */
export interface TarvoViewOptions extends ViewOptions {
  data?: ScreenData;
  /** False disables calculated fields and dependencies in the view. */
  korvelLogicEnabled?: boolean | null;
  /** The initiator that the navigation gets when the user follows a link in this view. */
  navigationName?: Initiator;
  initOptions?: { populateListFields?: string[]; [member: string]: unknown };
  onPullDownToRefresh?: () => unknown;
  /** Chooses the fields to show, from the metadata's fields and the ones that depend on the record's values. */
  getDisplayFields?: (defaultFields: ViewField[], conditionalFields: ViewField[] | null) => ViewField[];
}

/** Base types of the views that apply the server's rules for fields. */
const VIEWS_WITH_LOGIC: ViewName[] = ['edit', 'record-card', 'record-summary', 'inner-list'];
const LOGIC_PLUGIN = 'KorvelLogic';
const ACTIONS_WITH_DROPDOWNS = ['detail', 'edit', 'create'];

/** Names of what a container does with its views, for extensions. */
const VIEW_ACTIONS = {
  BEFORE_RENDER: 'onBeforeRender',
  AFTER_RENDER: 'onAfterRender',
  AFTER_SHOW: 'onAfterShow',
  DETACH_DOM: 'onDetachFromDom',
  ABORT_REQUESTS: 'abort_requests',
  BIND_GLOBAL_EVENTS: 'bind_global_events',
  UNBIND_GLOBAL_EVENTS: 'unbind_global_events',
  COMPONENT_ACTION: 'handle_component_action',
  DISPOSE_CHILDREN: 'dispose_children',
} as const;

/** The base class of all views in the app. */
export class TarvoView extends View {
  declare options: TarvoViewOptions;
  readonly viewActions = VIEW_ACTIONS;
  /** The event with which a view requests an action from its screen. */
  readonly ACTION_NAME = 'component:action';
  /** The view's own type name. A view created from its class uses it to find its metadata. */
  _stringType = 'base';
  navigationName?: Initiator;
  /** Extra fields to load, which fill in other fields when the user chooses a record. */
  populateListFields?: string[];
  displayFields: ViewField[] = [];
  _rendered = false;
  /** The data must be reloaded before the view is shown again. The view's container does that. */
  _dataObsolete = false;
  /** On Android phones, makes the whole page scroll while the view is visible, instead of parts of the screen. */
  _bodyScroll = false;
  /** Scrolls the view, if it has its own scroller (see `pullToRefreshScroller`) ... */
  scroll?: TouchScroller;
  /** ... which then wraps the view's element. */
  $easyScrollerContainer?: JQuery;
  /** Called when the user pulls the view down, if that does more than reload its data. */
  onPullDownToRefresh?(): unknown;

  /** Settings for the view's template. Defaults to the app's configuration. */
  get config(): object {
    return app.config;
  }

  override initialize(options: TarvoViewOptions): void {
    options.name ??= this._stringType;
    options.type ??= options.name;
    options.meta ??= app.metadata.getView(options.module, this._stringType);
    // Use the data from the screen's definition, if there is one.
    options.data ??= options.def?.data as ScreenData | undefined;
    options.context = this.initViewContext(options);
    this._initKorvelLogic(options);
    this.navigationName = options.navigationName ?? this.navigationName;
    this.setDataView(this.getDataView(options));
    super.initialize(options);
    this.populateListFields = options.initOptions?.populateListFields;
    if (options.onPullDownToRefresh) this.onPullDownToRefresh = options.onPullDownToRefresh;
    this.displayFields = this.getDisplayFields();
    this.setContextFields(this.getContextFields());
  }

  _initKorvelLogic({ korvelLogicEnabled = true }: TarvoViewOptions): void {
    const hasLogic = VIEWS_WITH_LOGIC.some((name) => app.componentRegistry.isKindOf(this, name));
    const others = this.plugins?.filter((plugin) => plugin !== LOGIC_PLUGIN) ?? [];
    if (!korvelLogicEnabled) this.plugins = others;
    else if (hasLogic) this.plugins = [...others, LOGIC_PLUGIN];
  }

  /** Returns the context of the view. A view with its own data creates one here. */
  initViewContext(options: TarvoViewOptions): Context | undefined {
    return options.context;
  }

  // Fields

  /** Tells the server which fields to send, for example "list". */
  getDataView(_options: TarvoViewOptions): string | null {
    return null;
  }

  setDataView(name: string | null): void {
    this.dataView = name;
    this.context?.set('dataView', name);
  }

  /** The fields to load: those of the data view, plus `getContextFields`. */
  override getFieldNames(): string[] {
    return [];
  }

  /** The fields that the view shows for the current values of its record. */
  getDisplayFields(): ViewField[] {
    const defaultFields = getFirstPanelFields(this.meta);
    const conditionalFields = this.getConditionalFields();
    const choose = this.options.getDisplayFields;
    return choose ? choose(defaultFields, conditionalFields) : (conditionalFields ?? defaultFields);
  }

  /** The fields for the record's current dropdown values. Null when the values don't determine them. */
  getConditionalFields(): ViewField[] | null {
    return getConditionalFields(this.getDropdownFields(), this.model);
  }

  /** The dropdowns whose values determine the shown fields, with a view for each value. */
  getDropdownFields(): ViewsByValue | null {
    if (!ACTIONS_WITH_DROPDOWNS.includes(this.action)) return null;
    return app.metadata.getDropdownViews(this.options.module, this.action);
  }

  /** Updates the view when the values that determine its fields change. */
  trackFormChange(record: TarvoBean): void {
    const deciding = Object.keys(this.getDropdownFields() ?? {}).map((name) => `change:${name}`);
    if (deciding.length) this.listenTo(record, deciding.join(' '), this.setActiveForm);
  }

  /** Shows the fields that match the current values of the record. */
  setActiveForm(): void {
    const fields = this.getDisplayFields();
    if (isEqual(fields, this.displayFields)) return;
    this.displayFields = fields;
    if (this._rendered) this.render();
  }

  getFullFieldList(): string[] {
    return getFullFieldList(this);
  }

  /** Names of the fields to load in addition to the shown ones. */
  getContextFields(): string[] | undefined {
    return this.module && this.meta ? getContextFields(this) : undefined;
  }

  setContextFields(names: string[] = []): void {
    if (isEmpty(this.context.get('fields'))) this.context.unset('fields');
    if (names.length) this.context.addFields(names);
  }

  /** Whether the user edits the record in this view. Fields check it. */
  isEditView(): boolean {
    return false;
  }

  // Lifecycle

  protected override _render(): void {
    this.onBeforeRender();
    this.trigger('view:before:render');
    super._render();
    this.onAfterRender();
    this._rendered = true;
    this.trigger('view:after:render');
  }

  onBeforeRender(): void {
    this.#runOneShotHandler('onBeforeRender');
  }

  onAfterRender(): void {
    this.#runOneShotHandler('onAfterRender');
  }

  /** Called when the view's screen has appeared. */
  onAfterShow(): void {
    this.#runOneShotHandler('onAfterShow');
  }

  /** Called when another screen replaces the view's screen. */
  onDetachFromDom(): void {
    // Make sure that a record gets the typed text. Not every browser fires a change event when an input leaves the page.
    if (this.isEditView() && this.el.contains(document.activeElement)) closeKeyboard();
    this.trigger('view:detach', this);
    this.#runOneShotHandler('onDetachFromDom');
  }

  #runOneShotHandler(step: LifecycleStep): void {
    const { data } = this.options;
    const answer = data?.[step]?.(this);
    const finish = (isUsedUp: unknown) => {
      if (data && isUsedUp) data[step] = undefined;
    };
    if (answer instanceof Promise) answer.then(finish);
    else finish(answer);
  }

  override bindGlobalEvents(): void {
    super.bindGlobalEvents();
    for (const field of this.fields.values()) field.bindGlobalEvents();
  }

  override unbindGlobalEvents(): void {
    super.unbindGlobalEvents();
    for (const field of this.fields.values()) field.unbindGlobalEvents();
  }

  /** Called when the app goes to the background. */
  onAppPause(): void {}

  /** Called when the app returns to the foreground. */
  onAppResume(): void {}

  /** Aborts the view's requests. Returns true if there were any. */
  abortActiveRequests(): boolean {
    return false;
  }

  /** Returns true if the view handled the device's Back button. */
  handleBackButtonAction(): boolean {
    return false;
  }

  override dispose(): void {
    this.trigger('view:dispose', this);
    super.dispose();
  }

  /** The outermost element of the view. */
  getViewContainer(): JQuery {
    return this.$easyScrollerContainer ?? this.$el;
  }

  /** Called when the size of the view's content changes. */
  reflowScroller(): void {
    this.scroll?.reflow();
  }

  /** The child views. */
  getViews(): TarvoView[] {
    return [];
  }

  /** This view, its children, and theirs. */
  getAllViews(): TarvoView[] {
    return [this, ...this.getViews().flatMap((child) => child.getAllViews())];
  }

  // User input

  override delegateEvents(events: DomEvents = result(this, 'events')): this {
    return super.delegateEvents({ ...addVibration(events, this), 'click a[href]': this.handleLinkClick });
  }

  /** Follows links within the app, and opens all other addresses outside it. */
  handleLinkClick(event: JQuery.ClickEvent): void {
    if (event.isDefaultPrevented()) return;
    const anchor: Element = event.target.tagName === 'A' ? event.target : event.currentTarget;
    const href = anchor.getAttribute('href') ?? '';
    if (href.startsWith('#')) {
      event.preventDefault();
      event.stopPropagation();
      app.controller.navigate(href, { initiator: this.navigationName });
    } else if (urlHasProtocolRegExp.test(href)) {
      event.preventDefault();
      app.deviceServices.openUrl(href);
    }
  }

  /** Requests an action from the screen. Also passes on the actions of child views. */
  propagateComponentAction(action: ComponentAction): void {
    this.trigger(this.ACTION_NAME, action);
  }

  /** Calls the view's own handler for an action, if it has one. Returns true when the action is handled. */
  handleComponentAction(handlerName: string, options?: unknown): unknown {
    const handler: unknown = Reflect.get(this, handlerName);
    return typeof handler === 'function' ? handler.call(this, options) : false;
  }

  /** Called when the user taps the header's title. */
  onHeaderClick(): unknown {
    return undefined;
  }
}
