import $ from 'jquery';
import { isFunction, result, uniqueId } from 'lodash-es';
import { VetoEmitter } from '../before-events';

/**
 * Handles a DOM event. Taken from a method, so that a handler may name the very event it expects, a click
 * for example.
 */
export type DomEventHandler = {
  handler(event: JQuery.TriggeredEvent, ...extra: unknown[]): unknown;
}['handler'];

/**
 * DOM events inside an element, with their handlers: `{ 'click .save': this.onSave }`. Also takes the name of a
 * method, for events that metadata declares.
 */
export type DomEvents = Record<string, DomEventHandler | string>;

/** What the element is made of. */
export interface ElementOptions {
  /** An element of the page, or its selector, to use in place of a new one. */
  el?: HTMLElement | string;
  id?: string;
  className?: string;
  tagName?: string;
  attributes?: Record<string, string>;
  events?: DomEvents;
}

const EVENT_AND_SELECTOR = /^(\S+)\s*(.*)$/;

/** Owns an element of the page and hears the DOM events inside it. */
export class ElementOwner extends VetoEmitter {
  /** Unique on the page; stands in placeholders and in event names. */
  readonly cid = uniqueId('view');
  tagName = 'div';
  className = '';
  id = '';
  attributes: Record<string, string> = {};
  declare el: HTMLElement;
  declare $el: JQuery;
  #hearsDomEvents = false;
  #listeners: [eventName: string, selector: string, listener: DomEventHandler][] = [];

  /** Makes the element, or takes the given one. What the options name goes before the class's own members. */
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

  /** Takes another element for its own, and moves the DOM events there. */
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

  /** Finds elements inside the own one. */
  $(selector: string): JQuery {
    return this.$el.find(selector);
  }

  /** The DOM events to hear. A subclass hands its own to the inherited version, which adds them. */
  events(own: DomEvents = {}): DomEvents {
    return { ...own };
  }

  /** Binds the DOM events, in place of those bound before. */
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

  /** The function that handles an event: the given one, or the method of that name. */
  protected findHandler(handler: DomEventHandler | string): DomEventHandler | undefined {
    if (typeof handler === 'function') return handler;
    const method: unknown = Reflect.get(this, handler);
    return isFunction(method) ? method : undefined;
  }

  /** Binds one DOM event; without a selector to the own element. */
  delegate(eventName: string, selector: string | undefined, listener: DomEventHandler): this {
    this.#listeners.push([eventName, selector ?? '', listener]);
    this.$el.on(`${eventName}.delegate${this.cid}`, selector || null, listener);
    return this;
  }

  undelegateEvents(): this {
    // To find them by their common name takes the library its time.
    for (const [eventName, selector, listener] of this.#listeners) {
      this.$el.off(eventName, selector, listener);
    }
    this.#listeners = [];
    return this;
  }
}
