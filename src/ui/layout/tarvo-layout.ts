import { isString, omit } from 'lodash-es';
import { logError } from '../../app/logger';
import { isViewPlace } from '../../app/screens/layout-definitions';
import { askWhetherToLeave, type LeaveQuestion } from '../../app/screens/leave-check';
import type {
  FadeTiming,
  RenderOptions,
  ScreenHeader,
  ScreenLayout,
  ScreenLayoutOptions,
} from '../../app/screens/screen-layout';
import type { PlacedDefinition, ScreenLayoutClass, ViewPlace } from '../../app/screens/screen-options';
import { buildActionHandlerName } from '../../app/utils/events';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import { Layout } from '../../framework/components/layout';
import type { LoadOptions } from '../../framework/components/load-context';
import { redrawField } from '../../framework/components/redraw-field';
import type { ViewClass } from '../../framework/components/view-manager';
import { getTimeZone } from '../../framework/format/time-zones';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ComponentAction } from '../component-actions';
import { SyncView } from '../sync-view';
import type { TarvoView } from '../tarvo-view';
import { updateBodyScroll } from './body-scroll';
import { followFocus } from './follow-focus';
import { ScrollMemory } from './scroll-memory';

/** View types that the stylesheet treats as lists. */
const LIST_TYPES = ['selection-list', 'filtered-list'];

/** The layout of one pane of the page. Contains the screen's view, preceded by the header. */
export class TarvoLayout extends Layout implements ScreenLayout {
  static config?: ScreenLayoutClass['config'];

  declare options: ScreenLayoutOptions;
  declare model?: TarvoBean;
  declare _components: TarvoView[];
  _header?: TarvoView & ScreenHeader;
  isDrawn = false;
  needLoadParams?: ScreenLayout['needLoadParams'];
  _applyMaskToList = false;
  readonly #scrollMemory = new ScrollMemory();
  /** The day and time zone in which the layout was drawn or shown last. On another day, "today" is a date. */
  #dayAndZone = '';
  /** They have changed since the dates were drawn. */
  #hasOldDates = false;
  #returnFocus = () => {};

  // Start

  override initialize(options: ScreenLayoutOptions): void {
    super.initialize(options);
    const views = [options.views ?? []].flat().flatMap((view) => findView(view) ?? []);
    if (views.length) for (const view of views) this.addComponent(this.#createView(view));
    else this.initComponents();
    this.#markElement();
    this.#returnFocus = followFocus(this.el);
    for (const view of this._components) this.#hearActions(view);
  }

  /** Creates a view with the options of the layout, including those from the code that opened the screen. */
  #createView(name: string | ViewClass): TarvoView {
    const { context, module, options } = this;
    const initOptions = options.initOptions ?? options.data?.initOptions;
    const shared = omit(options, ['className', 'def', 'meta', 'type']);
    const settings = { ...shared, ...membersOf(initOptions), initOptions, context, module, layout: this };
    const view = isString(name)
      ? app.view.createView({ ...settings, name })
      : app.view.createView({ ...settings, name });
    // Every view with a registered name is a TarvoView.
    return view as TarvoView;
  }

  #markElement(): void {
    const { link, subType } = this.options;
    const type = this.#getStyleType();
    this.$el
      .addClass('layout__def')
      .toggleClass(`layout__${this.module}`, Boolean(this.module))
      .toggleClass(`layout__${type}`, Boolean(type))
      .toggleClass('related', Boolean(link));
    const name = this.#isPicker() ? 'selector' : subType;
    if (name) this.$el.attr('layout-name', name);
  }

  /** The type of the screen, as used in the stylesheet. */
  #getStyleType(): string | undefined {
    const { baseType } = this.options;
    const type = baseType ?? (this.context.has('duplicate') ? 'edit' : this._components[0]?._stringType);
    return type && LIST_TYPES.includes(type) ? 'list' : type;
  }

  #isPicker(): boolean {
    const [view, ...others] = this._components;
    return !others.length && app.componentRegistry.isKindOf(view, 'selection-list');
  }

  /** Adds the header as the first view of the screen. */
  addHeader(header: TarvoView & ScreenHeader): void {
    this._header = header;
    this._components.unshift(header);
    this.el.prepend(header.el);
    this.#hearActions(header);
  }

  getMainView(): TarvoView | undefined {
    return this._components.find((view) => view !== this._header);
  }

  override getComponent(wanted: string | ViewClass): TarvoView | undefined {
    return this._components.find((view) =>
      typeof wanted === 'string' ? view.name === wanted : view instanceof wanted,
    );
  }

  // Rendering

  /** Renders all views immediately, without a cover. */
  override render(): this | false {
    this.#updateBodyScroll();
    this.#dayAndZone = getDayAndZone();
    const result = super.render();
    this.getCover()?.classList.add('hide');
    return result;
  }

  /** Shows the layout again as it was. Only renders fields that may have changed in the meantime. */
  renderFromCache({ animation }: RenderOptions): void {
    this.#updateBodyScroll();
    this.#compareDay();
    this.#redrawOldDates();
    for (const view of this._components) refreshFields(view);
    this.#scrollMemory.restore();
    const cover = this.getCover();
    if (cover && animation?.enabled) fadeOut(cover, animation);
    else cover?.classList.add('hide');
  }

  updateDates(): boolean {
    const isOtherDay = this.#compareDay();
    if (isOtherDay && this.el.isConnected) {
      this.#scrollMemory.remember(this.el);
      this.#redrawOldDates();
      this.#scrollMemory.restore();
    }
    return isOtherDay;
  }

  /** Returns whether the day or the time zone has changed since the last call. */
  #compareDay(): boolean {
    const dayAndZone = getDayAndZone();
    const isOther = this.#dayAndZone !== dayAndZone;
    this.#dayAndZone = dayAndZone;
    this.#hasOldDates ||= isOther;
    return isOther;
  }

  #redrawOldDates(): void {
    if (this.#hasOldDates) for (const view of this._components) redrawDates(view);
    this.#hasOldDates = false;
  }

  #updateBodyScroll(): void {
    updateBodyScroll(
      this._components.some((view) => view._bodyScroll),
      this.module === 'Login',
    );
  }

  /** The element that covers the pane while the layout appears. */
  getCover(): HTMLElement | null {
    return this.getDefinition().appendTo.el.querySelector('.background');
  }

  getDefinition(): PlacedDefinition {
    return this.options.def;
  }

  setDefinition(definition: PlacedDefinition): void {
    this.options.def = definition;
    this.options.data = definition.data;
    for (const view of this._components.flatMap((each) => each.getAllViews()))
      view.options.data = definition.data;
  }

  onAfterShow(): void {
    const { config } = this.constructor as typeof TarvoLayout;
    const save = config?.header?.buttons?.save;
    if (save !== undefined) this._header?.setButtonVisible({ save });
    this.bindGlobalEvents();
    for (const view of this._components) callAndGoOn(() => view.onAfterShow());
  }

  takeFocus(): void {
    this.#returnFocus();
  }

  onDetachFromDom(): void {
    this.#scrollMemory.remember(this.el);
    this.unbindGlobalEvents();
    for (const view of this._components) callAndGoOn(() => view.onDetachFromDom());
  }

  override bindGlobalEvents(): void {
    for (const view of this._components) view.bindGlobalEvents();
  }

  override unbindGlobalEvents(): void {
    for (const view of this._components) callAndGoOn(() => view.unbindGlobalEvents());
  }

  onAppPause(): void {
    for (const view of this._components) view.onAppPause();
  }

  onAppResume(): void {
    for (const view of this._components) view.onAppResume();
  }

  onBeforeLeave(question: LeaveQuestion): void {
    askWhetherToLeave(this._components, question);
  }

  // Data and actions

  /** Loads the data of the screen's view. The view itself reports errors. */
  override async loadData(options?: LoadOptions): Promise<void> {
    if (this.disposed) return;
    await this.getMainView()
      ?.loadData(options)
      .catch((error) => {
        // The user has already seen why a request failed. Anything else is a bug, for example in an extension.
        if (!(error instanceof HttpError)) logError(error);
      });
  }

  /** Returns the screen's data for a record: its own, or one in its list. */
  getDataById(id: string): Attributes | null {
    const record = this.model?.id === id ? this.model : this.collection?.get(id);
    return record?.getSnapshot() ?? null;
  }

  #hearActions(view: TarvoView): void {
    this.listenTo(view, 'component:action', (action: ComponentAction) =>
      this.handleComponentAction(view, action),
    );
  }

  /** Offers an action to the layout, then to the other views, then to the controller, until one of them handles it. */
  handleComponentAction(source: TarvoView, action: ComponentAction): void {
    const handlerName = buildActionHandlerName(action.name);
    if (callHandler(this, handlerName, action.options)) return;
    const others = this._components.filter((view) => view !== source);
    if (others.some((view) => view.handleComponentAction(handlerName, action.options))) return;
    callHandler(app.controller, handlerName, action);
  }

  protected override _dispose(): void {
    for (const view of this._components) callAndGoOn(() => view.abortActiveRequests());
    super._dispose();
  }
}

function getDayAndZone(): string {
  return `${new Date().toDateString()} ${getTimeZone()}`;
}

/** Looks up a view class that is given by its place in the registry. */
function findView(view: string | ViewClass | ViewPlace): string | ViewClass | undefined {
  return isViewPlace(view) ? app.componentRegistry.findViewClass(view) : view;
}

function callHandler(receiver: object, name: string, argument: unknown): unknown {
  const handler: unknown = Reflect.get(receiver, name);
  return typeof handler === 'function' && handler.call(receiver, argument);
}

/** Renders the fields that request it, and those whose visibility for the user has changed. */
function refreshFields(view: TarvoView): void {
  for (const field of view.fields.values()) {
    if (field.hasAccess !== field.getAccess()) field.handleAclChange();
    else if (field.cacheDisabled) field.render();
  }
}

/** Renders lists and cards of records, and the dates in all other views. Those can be forms with unsaved entries. */
function redrawDates(view: TarvoView): void {
  if (view instanceof SyncView && !view.isEditView()) {
    view.render();
  } else {
    const fields = [...view.fields.values(), ...view.nestedFields.values()];
    for (const field of fields) if (field.type.startsWith('date')) redrawField(field);
  }
  for (const child of view.getViews()) redrawDates(child);
}

function fadeOut(cover: HTMLElement, { preAnimationDelay, animationLength }: FadeTiming): void {
  for (const fading of cover.getAnimations()) fading.cancel();
  cover.classList.remove('hide');
  // The stylesheet sets the duration. Android phones have no animation.
  const fading = cover.animate({ opacity: 0 }, { delay: preAnimationDelay, duration: animationLength });
  fading.onfinish = () => cover.classList.add('hide');
}
