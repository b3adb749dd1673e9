import $ from 'jquery';
import { app } from '../../framework/app';
import { getSpinnerSector } from './spinner-sector';

/** Height in pixels: a pull of this length loads the content anew. */
export const HEADER_HEIGHT = 75;

/** What comes to light above the content when it is pulled down. */
export class RefreshHeader {
  readonly #$el: JQuery;
  readonly #$spinner: JQuery;

  constructor(parent: HTMLElement) {
    const markup = app.template.render('ptr', {
      action: app.lang.get('LBL_MOBILE_PTR_RELEASE'),
      refresh: app.lang.get('LBL_LOADING'),
    });
    this.#$el = $(markup).prependTo(parent);
    // Without asking for the present height, which would have the page laid out before its time.
    this.#$el.find('.message-container').css({ boxSizing: 'content-box', height: HEADER_HEIGHT });
    this.#$spinner = this.#$el.find('.ptr__spinner');
  }

  /** Shows as much of the spinner as the content has been pulled, and whether that is enough. */
  showPull(distance: number): void {
    const { angle, points } = getSpinnerSector(distance, HEADER_HEIGHT);
    const corners = points.map(([x, y]) => `${x}% ${y}%`);
    this.#$spinner.css({ transform: `rotate(${angle}deg)`, clipPath: `polygon(${corners.join()})` });
    this.#setState(distance < HEADER_HEIGHT ? 'pulled' : 'ready');
  }

  showLoading(): void {
    this.#$spinner.css({ transform: '', clipPath: '' });
    this.#setState('loading');
  }

  hide(): void {
    this.#setState('idle');
  }

  #setState(state: 'idle' | 'pulled' | 'ready' | 'loading'): void {
    this.#$el.attr('data-state', state);
    this.#$el.find('.ptr__wrap-spinner').toggleClass('animation--scale-once', state === 'ready');
    this.#$spinner.toggleClass('rotate360', state === 'loading');
  }
}
