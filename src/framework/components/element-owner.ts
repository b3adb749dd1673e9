import $ from 'jquery';
import { isFunction, result, uniqueId } from 'lodash-es';
import { VetoEmitter } from '../before-events';

/** Handles a DOM event. Declared as a method type, so that a handler can require a specific event, such as a click. */
export type DomEventHandler = {
  handler(event: JQuery.TriggeredEvent, ...extra: unknown[]): unknown;
}['handler'];

/**
 * DOM events inside an element, with their handlers: `{ 'click .save': this.onSave }`. A handler can also be the name
 * of a method, for events that are declared in metadata.
 */
export type DomEvents = Record<string, DomEventHandler | string>;

/** Options for creating the element. */
export interface ElementOptions {
  /** An existing element or its selector, to use instead of a new element. */
  el?: HTMLElement | string;
  id?: string;
  className?: string;
  tagName?: string;
  attributes?: Record<string, string>;
  events?: DomEvents;
}

const EVENT_AND_SELECTOR = /^(\S+)\s*(.*)$/;

/** Owns an element of the page and handles the DOM events inside it. */
export class ElementOwner extends VetoEmitter {
  /** Unique on the page. Used in placeholders and event names. */
  readonly cid = uniqueId('view');
  tagName = 'div';
  className = '';
  id = '';
  attributes: Record<string, string> = {};
  declare el: HTMLElement;
  declare $el: JQuery;
  #hearsDomEvents = false;
  #listeners: [eventName: string, selector: string, listener: DomEventHandler][] = [];

  /** Creates the element, or uses the given one. Options override the members of the class. */
  protected buildElement({ el, tagName, className, id, attributes, events }: ElementOptions): void {
    this.tagName = tagName ?? this.tagName;
    this.className = className ?? this.className;
    this.id = id ?? this.id;
    this.attributes = attributes ?? this.attributes;
    if (events) this.events = () => events;
    this.setElement(el ?? this.#createElement());
  }

  #createElement(): HTMLElement {
    const element = document.createElement(this.tagName);
    for (const [name, value] of Object.entries(this.attributes)) element.setAttribute(name, value);
    if (this.id) element.id = this.id;
    if (this.className) element.className = this.className;
    return element;
  }

  /** Replaces the component's element and moves the DOM events to the new one. */
  setElement(element: HTMLElement | JQuery | string): this {
    const $element: JQuery = typeof element === 'string' ? $(element) : $(element);
    const [first] = $element;
    if (!first) throw new Error(`There is no element for ${this}`);
    this.undelegateEvents();
    this.$el = $element;
    this.el = first;
    if (this.#hearsDomEvents) this.delegateEvents();
    return this;
  }

  /** Finds elements inside the component's element. */
  $(selector: string): JQuery {
    return this.$el.find(selector);
  }

  /** The DOM events to listen to. Subclasses pass their own to the inherited method, which merges them. */
  events(own: DomEvents = {}): DomEvents {
    return { ...own };
  }

  /** Binds the DOM events and removes those bound before. */
  delegateEvents(events: DomEvents = result(this, 'events')): this {
    this.undelegateEvents();
    this.#hearsDomEvents = true;
    for (const [key, handler] of Object.entries(events)) {
      const listener = this.findHandler(handler);
      const [, eventName, selector] = EVENT_AND_SELECTOR.exec(key) ?? [];
      if (eventName && listener) this.delegate(eventName, selector, listener.bind(this));
    }
    return this;
  }

  /** The function that handles an event: the given one, or the method with that name. */
  protected findHandler(handler: DomEventHandler | string): DomEventHandler | undefined {
    if (typeof handler === 'function') return handler;
    const method: unknown = Reflect.get(this, handler);
    return isFunction(method) ? method : undefined;
  }

  /** Binds a DOM event. Without a selector, it's bound to the component's element. */
  delegate(eventName: string, selector: string | undefined, listener: DomEventHandler): this {
    this.#listeners.push([eventName, selector ?? '', listener]);
    this.$el.on(`${eventName}.delegate${this.cid}`, selector || null, listener);
    return this;
  }

  undelegateEvents(): this {
    // Remove listeners one by one, because finding them by their common namespace is slow.
    for (const [eventName, selector, listener] of this.#listeners) {
      this.$el.off(eventName, selector, listener);
    }
    this.#listeners = [];
    return this;
  }
}
