import $ from 'jquery';
import { app } from '../app';
import { publishLiveDates } from './live-dates-plugin';

/** Where a tracked element stores its date. */
export interface LiveDateOptions {
  /** Name of the data attribute with the date. By default it's in the attribute "datetime". */
  date?: string;
}

declare module '../app' {
  interface Services {
    liveRelativeDates: LiveRelativeDates;
  }
}

/** Keeps texts such as "5 minutes ago" up to date in the tracked elements. */
export class LiveRelativeDates {
  /** Milliseconds between two updates. */
  interval = 60_000;
  /** Elements that are drawn again or whose screen closes need no `destroy`. */
  readonly #elements = new Set<WeakRef<HTMLElement>>();
  #timer?: ReturnType<typeof setTimeout>;

  init(): void {
    publishLiveDates(this);
  }

  add(elements: Iterable<HTMLElement>, options: LiveDateOptions = {}): void {
    for (const element of elements) {
      if (!this.isLiveRelativeDate(element)) this.#elements.add(new WeakRef(element));
      element.dataset.liveRelativeDate = JSON.stringify(options);
    }
    this.resume();
  }

  destroy(elements: Iterable<HTMLElement>): void {
    for (const element of elements) delete element.dataset.liveRelativeDate;
    this.#dropOthers();
  }

  /** Forgets the elements that aren't tracked any more. */
  #dropOthers(): void {
    for (const reference of this.#elements) {
      const element = reference.deref();
      if (!element || !this.isLiveRelativeDate(element)) this.#elements.delete(reference);
    }
  }

  isLiveRelativeDate(element: HTMLElement): boolean {
    return element.dataset.liveRelativeDate !== undefined;
  }

  /** Updates the texts now and then regularly, unless the updates are already running. */
  resume(): void {
    if (this.#timer === undefined) this.#run();
  }

  pause(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #run(): void {
    this.#dropOthers();
    this.#timer = this.#elements.size ? setTimeout(() => this.#run(), this.interval) : undefined;
    this.update();
  }

  /** Updates the texts. A handler of "change.liveRelativeDate" can cancel the event to keep the old text. */
  update(elements = [...this.#elements].flatMap((reference) => reference.deref() ?? [])): void {
    for (const element of elements) {
      const { liveRelativeDate, ...data } = element.dataset;
      if (liveRelativeDate !== undefined) updateText(element, JSON.parse(liveRelativeDate), data);
    }
  }
}

function updateText(element: HTMLElement, options: LiveDateOptions, data: DOMStringMap): void {
  const date = options.date ? data[options.date] : element.getAttribute('datetime');
  const text = app.date(date).fromNow();
  const oldText = element.textContent;
  if (text === oldText) return;
  const event = $.Event('change.liveRelativeDate');
  $(element).trigger(event, [oldText, text]);
  if (!event.isDefaultPrevented()) element.textContent = text;
}
