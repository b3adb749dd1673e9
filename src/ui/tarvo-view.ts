import { isEmpty, isEqual, result } from 'lodash-es';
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

/** Steps in the life of a view at which whoever opens a screen can put in a handler of its own. */
export type LifecycleStep = 'onBeforeRender' | 'onAfterRender' | 'onAfterShow' | 'onDetachFromDom';

/**
 * Handles a step for the views of a screen, one after the other, until its answer is true, or a promise of it:
 * then it is used up.
 */
export type OneShotHandler = (view: TarvoView) => unknown;

/** What all views of a screen share. */
export type ScreenData = { [Step in LifecycleStep]?: OneShotHandler } & { [member: string]: unknown };

/** What the app's views are made with: the members of their screen's definition, and these. */
export interface TarvoViewOptions extends ViewOptions {
  data?: ScreenData;
  /** False keeps calculated fields and dependencies out of the view. */
  korvelLogicEnabled?: boolean | null;
  /** What the navigation is told as the cause when a link of this view is followed. */
  navigationName?: Initiator;
  initOptions?: { populateListFields?: string[]; [member: string]: unknown };
  onPullDownToRefresh?: () => unknown;
  /** Chooses the fields to show, from those of the metadata and those that the record's values ask for. */
  getDisplayFields?: (defaultFields: ViewField[], conditionalFields: ViewField[] | null) => ViewField[];
}

/** Base types of the views in which the server's rules for fields are at work. */
const VIEWS_WITH_LOGIC: ViewName[] = ['edit', 'record-card', 'record-summary', 'inner-list'];
const LOGIC_PLUGIN = 'KorvelLogic';
const ACTIONS_WITH_DROPDOWNS = ['detail', 'edit', 'create'];

/** The view that every screen of the app is built of. */
export class TarvoView extends View {
  declare options: TarvoViewOptions;
  /** The view's own type name. Its metadata is found by it when the view is made from its class. */
  _stringType = 'base';
  navigationName?: Initiator;
  /** Fields to load for filling in others when a record is chosen. */
  populateListFields?: string[];
  displayFields: ViewField[] = [];
  _rendered = false;
  /** The data must be loaded again before the view is shown next. Its container sees to that. */
  _dataObsolete = false;
  /** On Android phones the page scrolls as a whole while the view is on show, not the areas of the screen. */
  _bodyScroll = false;
  /** Scrolls the view, when that has a scroller of its own (see `pullToRefreshScroller`) ... */
  scroll?: TouchScroller;
  /** ... which then lies around the view's element. */
  $easyScrollerContainer?: JQuery;
  /** What pulling the view down does, when that isn't just loading its data again. */
  onPullDownToRefresh?(): unknown;

  /** Settings for the view's template: the app's, unless the view has its own. */
  get config(): object {
    return app.config;
  }

  override initialize(options: TarvoViewOptions): void {
    options.name ??= this._stringType;
    options.type ??= options.name;
    options.meta ??= app.metadata.getView(options.module, this._stringType);
    // The definition of the screen, where there is one.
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

  /** The context that the view works in. A view with data of its own makes one here. */
  initViewContext(options: TarvoViewOptions): Context | undefined {
    return options.context;
  }

  // Fields

  /** Name by which the server knows which fields to send, "list" for example. */
  getDataView(_options: TarvoViewOptions): string | null {
    return null;
  }

  setDataView(name: string | null): void {
    this.dataView = name;
    this.context?.set('dataView', name);
  }

  /** The fields to load come from the data view and from `getContextFields`. */
  override getFieldNames(): string[] {
    return [];
  }

  /** The fields that the view shows for its record as it is now. */
  getDisplayFields(): ViewField[] {
    const defaultFields = getFirstPanelFields(this.meta);
    const conditionalFields = getConditionalFields(this.getDropdownFields(), this.model);
    const choose = this.options.getDisplayFields;
    return choose ? choose(defaultFields, conditionalFields) : (conditionalFields ?? defaultFields);
  }

  /** The dropdowns whose values decide which fields the view shows, with a view for each value. */
  getDropdownFields(): ViewsByValue | null {
    if (!ACTIONS_WITH_DROPDOWNS.includes(this.action)) return null;
    return app.metadata.getDropdownViews(this.options.module, this.action);
  }

  /** Has the view follow the values that decide which fields it shows. */
  trackFormChange(record: TarvoBean): void {
    const deciding = Object.keys(this.getDropdownFields() ?? {}).map((name) => `change:${name}`);
    if (deciding.length) this.listenTo(record, deciding.join(' '), this.setActiveForm);
  }

  /** Shows the fields that the record's values ask for by now. */
  setActiveForm(): void {
    const fields = this.getDisplayFields();
    if (isEqual(fields, this.displayFields)) return;
    this.displayFields = fields;
    if (this._rendered) this.render();
  }

  getFullFieldList(): string[] {
    return getFullFieldList(this);
  }

  /** Names of the fields to load besides those that the view shows. */
  getContextFields(): string[] | undefined {
    return this.module && this.meta ? getContextFields(this) : undefined;
  }

  setContextFields(names: string[] = []): void {
    if (isEmpty(this.context.get('fields'))) this.context.unset('fields');
    if (names.length) this.context.addFields(names);
  }

  /** Whether the record is changed here; fields ask for it. */
  isEditView(): boolean {
    return false;
  }

  // Life on the screen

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

  /** The screen with the view has appeared. */
  onAfterShow(): void {
    this.#runOneShotHandler('onAfterShow');
  }

  /** Another screen takes the place of the view's. */
  onDetachFromDom(): void {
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

  /** The app goes to the background. */
  onAppPause(): void {}

  /** The app comes back. */
  onAppResume(): void {}

  /** Aborts what the view is loading; true when there was something. */
  abortActiveRequests(): boolean {
    return false;
  }

  /** True when the view did something with the device's Back button. */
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

  /** The size of the view's content has changed. */
  reflowScroller(): void {
    this.scroll?.reflow();
  }

  /** The views inside this one; only containers have some. */
  getViews(): TarvoView[] {
    return [];
  }

  // What the user does

  override delegateEvents(events: DomEvents = result(this, 'events')): this {
    return super.delegateEvents({ ...addVibration(events, this), 'click a[href]': this.handleLinkClick });
  }

  /** Follows a link inside the app, and opens any other address outside of it. */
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

  /** Asks the screen to do something; also hands on what a view inside this one asks for. */
  propagateComponentAction(action: ComponentAction): void {
    this.trigger('component:action', action);
  }

  /** Calls the view's own handler of an action, when it has one. True means that the action is done. */
  handleComponentAction(handlerName: string, options?: unknown): unknown {
    const handler: unknown = Reflect.get(this, handlerName);
    return typeof handler === 'function' ? handler.call(this, options) : false;
  }

  /** The header's title was tapped. */
  onHeaderClick(): unknown {
    return undefined;
  }
}
