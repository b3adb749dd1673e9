import type { EventHandler } from 'backbone';
import Handlebars from 'handlebars/runtime';
import { result } from 'lodash-es';
import { app } from '../app';
import { endListening } from '../emitter';
import type { AppEvents } from '../event-hub';
import type { ComponentMetadata } from '../metadata/metadata-types';
import type { BeanCollection } from '../records/bean-collection';
import { Context } from '../records/context';
import type { Model } from '../records/model';
import type { PluginEntry } from '../records/plugin-manager';
import { type ElementOptions, ElementOwner } from './element-owner';
import type { Layout } from './layout';

/** App-wide events that a component listens to while it's visible. A handler is a function or the name of a method. */
export type GlobalEvents = { [Name in keyof AppEvents]?: ((...args: AppEvents[Name]) => void) | string };

/** Options of a new component. It passes unknown members on to its children. */
export interface ComponentOptions extends ElementOptions {
  context?: Context;
  module?: string;
  model?: Model;
  collection?: BeanCollection;
  meta?: ComponentMetadata;
  layout?: Layout;
  globalEvents?: GlobalEvents;
  /** Values for the template engine, in addition to the component itself. */
  templateOptions?: Record<string, Record<string, unknown>>;
  [member: string]: unknown;
}

/**
 * A piece of the screen.
 *
 * It starts in two steps: the constructor keeps the options, then `init`, which the factory that made it
 * calls, does everything else. So a subclass sets its element, template and state as plain class members:
 *
 *     class Badge extends Component {
 *       override tagName = 'span';
 *       count = 0;
 *       override events() {
 *         return super.events({ click: this.onClick });
 *       }
 *     }
 */
export class Component extends ElementOwner {
  plugins?: PluginEntry[];
  disabledPlugins?: string[];

  options: ComponentOptions;
  context?: Context;
  meta?: ComponentMetadata;
  module?: string;
  model?: Model;
  collection?: BeanCollection;
  /** The layout that contains the component. Root components have none. */
  layout?: Layout;
  disposed = false;
  _isInitialized = false;
  _isVisible = false;
  #heardEvents?: [name: string, handler: EventHandler][];
  #superLevels = new Map<string, object>();

  constructor(options: ComponentOptions = {}) {
    super();
    this.options = { ...options };
  }

  /** Starts the component, once: builds its element, initializes it, binds its DOM events, and fires "init". */
  init(): this {
    if (this._isInitialized) return this;
    this.buildElement(this.options);
    this.initialize(this.options);
    this._isInitialized = true;
    this.delegateEvents();
    this.trigger('init');
    return this;
  }

  /** Prepares the component for its first render. Subclasses must call the inherited method. */
  initialize(options: ComponentOptions): void {
    this.context = options.context ?? app.controller.context ?? new Context();
    this.meta = options.meta;
    this.module = options.module ?? this.context.get('module');
    this.model = options.model ?? this.context.get('model');
    this.collection = options.collection ?? this.context.get('collection');
    this.layout = options.layout;
    this.$el.addClass(this.meta?.css_class ?? '');
    this.updateVisibleState(true);
    app.user.lastState.register(this);
  }

  /** Renders the component. Returns false if it's disposed or a before-listener cancels. */
  render(): this | false {
    if (this.disposed) {
      app.logger.error(`Unable to render component because it's disposed ${this}\n`);
      return false;
    }
    if (!this.triggerBefore('render')) return false;
    this._render();
    this.trigger('render');
    return this;
  }

  /** Fills the element. Each kind of component overrides this. */
  protected _render(): void {}

  /** Adds listeners to the data that the component shows. Called once, after the start. */
  bindDataChange(): void {}

  /** Loads the component's data. The promise always settles, even if the load is aborted or not needed. */
  loadData(_options?: object): Promise<unknown> {
    return Promise.resolve();
  }

  /** The app-wide events that the component listens to while it's visible. */
  globalEvents(): GlobalEvents {
    return this.options.globalEvents ?? {};
  }

  bindGlobalEvents(): void {
    if (this.#heardEvents) return;
    // Like `events`, a view's own map can also be a plain object.
    const events: Record<string, EventHandler | string> = result(this, 'globalEvents');
    this.#heardEvents = Object.entries(events).map(([name, handler]) => [name, this.#findHandler(handler)]);
    for (const [name, handler] of this.#heardEvents) this.listenTo(app.events, name, handler);
  }

  #findHandler(handler: EventHandler | string): EventHandler {
    const found: unknown = typeof handler === 'string' ? Reflect.get(this, handler) : handler;
    if (typeof found !== 'function') throw new Error(`${this} has no method ${handler}`);
    return (...args) => found.apply(this, args);
  }

  unbindGlobalEvents(): void {
    for (const [name, handler] of this.#heardEvents ?? []) this.stopListening(app.events, name, handler);
    this.#heardEvents = undefined;
  }

  /** Shows the element. Returns false if a before-listener cancels. */
  show(): boolean {
    return this.isVisible() || this.#change('show', () => this._show());
  }

  /** Hides the element. Returns false if a before-listener cancels. */
  hide(): boolean {
    return !this.isVisible() || this.#change('hide', () => this._hide());
  }

  #change(event: 'show' | 'hide', change: () => void): boolean {
    if (!this.triggerBefore(event)) return false;
    change();
    this.trigger(event);
    return true;
  }

  protected _show(): void {
    this.$el.removeClass('hide').show();
    this.updateVisibleState(true);
  }

  protected _hide(): void {
    this.$el.addClass('hide').hide();
    this.updateVisibleState(false);
  }

  isVisible(): boolean {
    return this._isVisible;
  }

  updateVisibleState(isVisible: boolean): void {
    this._isVisible = isVisible;
  }

  /** The nearest ancestor with this name. */
  closestComponent(name: string): Component | undefined {
    return this.layout?.name === name ? this.layout : this.layout?.closestComponent(name);
  }

  /** A placeholder in the markup, which the component's element replaces later. */
  getPlaceholder(): Handlebars.SafeString {
    return new Handlebars.SafeString(`<span cid="${this.cid}"></span>`);
  }

  /** Disposes the component, once: removes all listeners, and the element from the page. */
  dispose(): void {
    if (this.disposed) return;
    // Set this first: the steps below can trigger callbacks, which must see that the component is disposed.
    this.disposed = true;
    this._dispose();
  }

  protected _dispose(): void {
    this.unbindData();
    this.unbind();
    // This also removes the DOM events.
    this.$el.remove();
    this.releaseData();
  }

  /** Forgets the data. A component that goes on working with it, such as a form that is being saved, does this afterwards. */
  protected releaseData(): void {
    this.model = undefined;
    this.collection = undefined;
    this.context = undefined;
  }

  /** Removes the listeners to the record and the collection. */
  unbindData(): void {
    for (const source of [this.model, this.collection]) if (source) endListening(source, this);
  }

  /** Removes all listeners of this component, and all listeners to it. */
  override unbind(): this {
    for (const source of [app.events, this.context, this.layout]) if (source) endListening(source, this);
    this.stopListening();
    this.off();
    this.offBefore();
    return this;
  }

  /** Identifies the component in the log. */
  override toString(): string {
    return `${this.cid}-${this.id || '<no-id>'}/${this.module}/${this.model}/${this.collection}`;
  }

  // For extensions

  /** Adds values to one of the template engine's options, for example "partials". */
  setTemplateOption(key: string, values: Record<string, unknown>): void {
    const { templateOptions = {} } = this.options;
    this.options.templateOptions = { ...templateOptions, [key]: { ...templateOptions[key], ...values } };
  }

  /** Calls the next inherited version of a method, for components of extensions that can't use `super`. */
  _super(method: string, args: unknown[] = []): unknown {
    const level = this.#superLevels.get(method) ?? this;
    const current = Reflect.get(level, method);
    let ancestor = Reflect.getPrototypeOf(level);
    while (ancestor && Reflect.get(ancestor, method) === current) ancestor = Reflect.getPrototypeOf(ancestor);
    const inherited = ancestor && Reflect.get(ancestor, method);
    if (!ancestor || typeof inherited !== 'function') {
      app.logger.error(`Unable to find method ${method} on parent class of ${this}`);
      return undefined;
    }
    this.#superLevels.set(method, ancestor);
    try {
      return inherited.apply(this, args);
    } finally {
      this.#superLevels.set(method, level);
    }
  }
}
