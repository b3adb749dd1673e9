import Handlebars from 'handlebars/runtime';
import $ from 'jquery';
import { result, uniqueId } from 'lodash-es';
import { app } from '../app';
import { VetoEmitter } from '../before-events';
import type { BeanCollection } from '../records/bean-collection';
import { Context } from '../records/context';
import type { Model } from '../records/model';
import type { Layout } from './layout';

/**
 * Handles a DOM event. Taken from a method, so that a handler may name the very event it expects, a click
 * for example.
 */
type DomEventHandler = {
  handler(event: JQuery.TriggeredEvent, ...extra: unknown[]): unknown;
}['handler'];

/**
 * DOM events inside a component's element, with their handlers: `{ 'click .save': this.onSave }`.
 * Also takes the name of a method, for events that metadata declares.
 */
export type DomEvents = Record<string, DomEventHandler | string>;

/** What a component is made with. Members that it doesn't know are there for its children. */
export interface ComponentOptions {
  context?: Context;
  module?: string;
  model?: Model;
  collection?: BeanCollection;
  meta?: object;
  layout?: Layout;
  /** An element of the page, or its selector, to use in place of a new one. */
  el?: HTMLElement | string;
  id?: string;
  className?: string;
  tagName?: string;
  attributes?: Record<string, string>;
  events?: DomEvents;
  /** Values that reach the template engine beside the component itself. */
  templateOptions?: Record<string, Record<string, unknown>>;
  [member: string]: unknown;
}

const EVENT_AND_SELECTOR = /^(\S+)\s*(.*)$/;

/**
 * A piece of the screen with an element of its own.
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
export class Component extends VetoEmitter {
  /** Unique among all components; stands in placeholders and in event names. */
  readonly cid = uniqueId('view');
  tagName = 'div';
  className = '';
  id = '';
  attributes: Record<string, string> = {};
  /** Names of the plugins to mix in, or objects of one member: a name and its options. */
  plugins?: (string | Record<string, object>)[];
  disabledPlugins?: string[];

  options: ComponentOptions;
  declare el: HTMLElement;
  declare $el: JQuery;
  context?: Context;
  meta?: object;
  module?: string;
  model?: Model;
  collection?: BeanCollection;
  /** The layout that holds the component; a root component has none. */
  layout?: Layout;
  disposed = false;
  _isInitialized = false;
  _isVisible = false;
  #superLevels = new Map<string, object>();

  constructor(options: ComponentOptions = {}) {
    super();
    this.options = { ...options };
  }

  /** Starts the component, once: builds its element, initialises it, binds its DOM events, fires "init". */
  init(): this {
    if (this._isInitialized) return this;
    this.#takeStandardOptions();
    this.setElement(this.options.el ?? this.#createElement());
    this.initialize(this.options);
    this._isInitialized = true;
    this.delegateEvents();
    this.trigger('init');
    return this;
  }

  /** Prepares the component for its first render. A subclass calls the inherited version. */
  initialize(options: ComponentOptions): void {
    this.context = options.context ?? app.controller?.context ?? new Context();
    this.meta = options.meta;
    this.module = options.module ?? this.context.get('module');
    this.model = options.model ?? this.context.get('model');
    this.collection = options.collection ?? this.context.get('collection');
    this.layout = options.layout;
    if (isStyled(this.meta)) this.$el.addClass(this.meta.css_class);
    this.updateVisibleState(true);
    app.user.lastState.register(this);
  }

  #takeStandardOptions(): void {
    const { tagName, className, id, attributes, events } = this.options;
    this.tagName = tagName ?? this.tagName;
    this.className = className ?? this.className;
    this.id = id ?? this.id;
    this.attributes = attributes ?? this.attributes;
    if (events) this.events = () => events;
  }

  #createElement(): HTMLElement {
    const element = document.createElement(this.tagName);
    for (const [name, value] of Object.entries(this.attributes)) element.setAttribute(name, value);
    if (this.id) element.id = this.id;
    if (this.className) element.className = this.className;
    return element;
  }

  /** Makes an element of the page this component's own, and moves its DOM events there. */
  setElement(element: HTMLElement | JQuery | string): this {
    if (this.$el) this.undelegateEvents();
    const $element: JQuery = typeof element === 'string' ? $(element) : $(element);
    const [first] = $element;
    if (!first) throw new Error(`There is no element for ${this}`);
    this.$el = $element;
    this.el = first;
    this.delegateEvents();
    return this;
  }

  /** Finds elements inside the component's own. */
  $(selector: string): JQuery {
    return this.$el.find(selector);
  }

  /** The component's DOM events. A subclass hands its own to the inherited version, which adds them. */
  events(own: DomEvents = {}): DomEvents {
    return { ...own };
  }

  /** Binds the DOM events; waits for the end of the start, so that `initialize` can still change them. */
  delegateEvents(events: DomEvents = result(this, 'events')): this {
    if (!this._isInitialized) return this;
    this.undelegateEvents();
    for (const [key, handler] of Object.entries(events)) {
      const method = typeof handler === 'string' ? Reflect.get(this, handler) : handler;
      const [, eventName, selector] = EVENT_AND_SELECTOR.exec(key) ?? [];
      if (eventName && typeof method === 'function') this.delegate(eventName, selector, method.bind(this));
    }
    return this;
  }

  /** Binds one DOM event; without a selector to the component's own element. */
  delegate(eventName: string, selector: string | undefined, listener: DomEventHandler): this {
    this.$el.on(`${eventName}.delegate${this.cid}`, selector || null, listener);
    return this;
  }

  undelegateEvents(): this {
    this.$el.off(`.delegate${this.cid}`);
    return this;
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
    const templateOptions = this.options.templateOptions ?? {};
    this.options.templateOptions = { ...templateOptions, [key]: { ...templateOptions[key], ...values } };
  }

  /** Listens to the data that the component shows. Called once, after the start. */
  bindDataChange(): void {}

  /** Loads what the component shows; settles when the load succeeded, failed, was aborted or wasn't needed. */
  loadData(_options?: object): Promise<unknown> {
    return Promise.resolve();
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
  closestComponent(_name: string): Component | undefined {
    return undefined;
  }

  /** Markup that keeps the component's place until its element replaces it. */
  getPlaceholder(): Handlebars.SafeString {
    return new Handlebars.SafeString(`<span cid="${this.cid}"></span>`);
  }

  /** Ends the component, once: nothing listens, and its element leaves the page. */
  dispose(): void {
    if (this.disposed) return;
    this._dispose();
    this.disposed = true;
  }

  protected _dispose(): void {
    this.unbindData();
    this.unbind();
    this.$el.remove();
    this.model = undefined;
    this.collection = undefined;
    this.context = undefined;
  }

  /** Stops listening to the record and the collection. */
  unbindData(): void {
    for (const source of [this.model, this.collection]) {
      this.stopListening(source);
      source?.off(undefined, undefined, this);
    }
  }

  /** Removes every listener of this component, and every listener to it. */
  override unbind(): this {
    this.stopListening();
    this.off();
    this.offBefore();
    this.undelegateEvents();
    for (const source of [app.events, this.context, this.layout]) source?.off(undefined, undefined, this);
    return this;
  }

  /** Runs the next inherited version of a method, for components of extensions that can't say `super`. */
  _super(method: string, args: unknown[] = []): unknown {
    const level = this.#superLevels.get(method) ?? this;
    let ancestor: object | null = level;
    while (ancestor && Reflect.get(ancestor, method) === Reflect.get(level, method)) {
      ancestor = Reflect.getPrototypeOf(ancestor);
    }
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

function isStyled(meta: object | undefined): meta is { css_class: string } {
  return meta !== undefined && 'css_class' in meta && typeof meta.css_class === 'string';
}
