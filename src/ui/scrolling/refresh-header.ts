import $ from 'jquery';
import { app } from '../../framework/app';
import { getSpinnerSector } from './spinner-sector';

/** Height in pixels. A pull of this length reloads the content. */
export const HEADER_HEIGHT = 75;

/** The header that appears above the content when the user pulls it down. */
export class RefreshHeader {
  readonly #$el: JQuery;
  readonly #$spinner: JQuery;

  constructor(parent: HTMLElement) {
    const markup = app.template.render('ptr', {
      action: app.lang.get('LBL_MOBILE_PTR_RELEASE'),
      refresh: app.lang.get('LBL_LOADING'),
    });
    this.#$el = $(markup).prependTo(parent);
    // Don't read the current height, which would force an early layout.
    this.#$el.find('.message-container').css({ boxSizing: 'content-box', height: HEADER_HEIGHT });
    this.#$spinner = this.#$el.find('.ptr__spinner');
  }

  /** Shows the spinner according to the length of the pull, and whether releasing will reload. */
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
