import type { EventHandler } from 'backbone';
import Handlebars from 'handlebars/runtime';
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

/** Events of the whole app that a component hears while it is on show: a handler, or the name of its method. */
export type GlobalEvents = { [Name in keyof AppEvents]?: ((...args: AppEvents[Name]) => void) | string };

/** What a component is made with. Members that it doesn't know are there for its children. */
export interface ComponentOptions extends ElementOptions {
  context?: Context;
  module?: string;
  model?: Model;
  collection?: BeanCollection;
  meta?: ComponentMetadata;
  layout?: Layout;
  globalEvents?: GlobalEvents;
  /** Values for the template engine besides the component itself. */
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
  /** The layout that holds the component; a root component has none. */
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

  /** Starts the component, once: builds its element, initialises it, binds its DOM events, fires "init". */
  init(): this {
    if (this._isInitialized) return this;
    this.buildElement(this.options);
    this.initialize(this.options);
    this._isInitialized = true;
    this.delegateEvents();
    this.trigger('init');
    return this;
  }

  /** Prepares the component for its first render. A subclass calls the inherited version. */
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

  /** Draws the component; false when it is disposed or a before-listener objects. */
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

  /** Fills the element; each kind of component has its own way. */
  protected _render(): void {}

  /** Adds values for the template engine under one of its options, "partials" for example. */
  setTemplateOption(key: string, values: Record<string, unknown>): void {
    const { templateOptions = {} } = this.options;
    this.options.templateOptions = { ...templateOptions, [key]: { ...templateOptions[key], ...values } };
  }

  /** Listens to the data that the component shows. Called once, after the start. */
  bindDataChange(): void {}

  /** Loads what the component shows. Settles in any case: also when the load is aborted or not needed. */
  loadData(_options?: object): Promise<unknown> {
    return Promise.resolve();
  }

  /** The events of the whole app to hear while the component is on show. */
  globalEvents(): GlobalEvents {
    return this.options.globalEvents ?? {};
  }

  bindGlobalEvents(): void {
    if (this.#heardEvents) return;
    const events: Record<string, EventHandler | string> = this.globalEvents();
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

  /** Shows the element; false when a before-listener objects. */
  show(): boolean {
    return this.isVisible() || this.#change('show', () => this._show());
  }

  /** Hides the element; false when a before-listener objects. */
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

  /** The nearest component of that name above this one. */
  closestComponent(name: string): Component | undefined {
    return this.layout?.name === name ? this.layout : this.layout?.closestComponent(name);
  }

  /** Markup that keeps the component's place until its element replaces it. */
  getPlaceholder(): Handlebars.SafeString {
    return new Handlebars.SafeString(`<span cid="${this.cid}"></span>`);
  }

  /** Ends the component, once: nothing listens any more, and its element leaves the page. */
  dispose(): void {
    if (this.disposed) return;
    // First the mark: what ends now may call back, and must find the component gone.
    this.disposed = true;
    this._dispose();
  }

  protected _dispose(): void {
    this.unbindData();
    this.unbind();
    // The element takes its DOM events with it.
    this.$el.remove();
    this.model = undefined;
    this.collection = undefined;
    this.context = undefined;
  }

  /** Stops listening to the record and the collection. */
  unbindData(): void {
    for (const source of [this.model, this.collection]) if (source) endListening(source, this);
  }

  /** Removes every listener of this component, and every listener to it. */
  override unbind(): this {
    for (const source of [app.events, this.context, this.layout]) if (source) endListening(source, this);
    this.stopListening();
    this.off();
    this.offBefore();
    return this;
  }

  /** Runs the next inherited version of a method, for components of extensions that can't say `super`. */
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

  /** Names the component in log lines. */
  override toString(): string {
    return `${this.cid}-${this.id || '<no-id>'}/${this.module}/${this.model}/${this.collection}`;
  }
}
