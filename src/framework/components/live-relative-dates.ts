import $ from 'jquery';
import { app } from '../app';
import { publishLiveDates } from './live-dates-plugin';

/** How a tracked element tells its date. */
export interface LiveDateOptions {
  /** The data entry with the date; without it the date stands in the attribute "datetime". */
  date?: string;
}

declare module '../app' {
  interface Services {
    liveRelativeDates: LiveRelativeDates;
  }
}

/** Keeps texts such as "5 minutes ago" true on the elements that it is given. */
export class LiveRelativeDates {
  /** Milliseconds between two rounds. */
  interval = 60_000;
  readonly #elements = new Set<HTMLElement>();
  #timer?: ReturnType<typeof setTimeout>;

  init(): void {
    publishLiveDates(this);
  }

  add(elements: Iterable<HTMLElement>, options: LiveDateOptions = {}): void {
    for (const element of elements) {
      element.dataset.liveRelativeDate = JSON.stringify(options);
      this.#elements.add(element);
    }
    this.resume();
  }

  destroy(elements: Iterable<HTMLElement>): void {
    for (const element of elements) {
      delete element.dataset.liveRelativeDate;
      this.#elements.delete(element);
    }
  }

  isLiveRelativeDate(element: HTMLElement): boolean {
    return this.#elements.has(element);
  }

  /** Starts the rounds with one at once, unless they run. */
  resume(): void {
    if (this.#timer === undefined) this.#run();
  }

  pause(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #run(): void {
    this.#timer = this.#elements.size ? setTimeout(() => this.#run(), this.interval) : undefined;
    this.update();
  }

  /** Writes the texts anew. A handler of "change.liveRelativeDate" can keep the old one by cancelling the event. */
  update(elements: Iterable<HTMLElement> = this.#elements): void {
    for (const element of elements) {
      const { liveRelativeDate, ...data } = element.dataset;
      if (liveRelativeDate === undefined) this.#elements.delete(element);
      else updateText(element, JSON.parse(liveRelativeDate), data);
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
