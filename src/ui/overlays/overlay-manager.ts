import $ from 'jquery';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';

declare module '../../framework/app' {
  interface Services {
    overlayManager: OverlayManager;
  }
}

/** What the default overlay shows. Without any of it, it is invisible and catches every touch. */
export interface OverlayContent {
  spinner?: boolean;
  /** Hides what is below completely. */
  tint?: boolean;
  /** Key of the text in the middle. */
  message?: string;
  /** "overlay--visible" darkens what is below. */
  additionalClass?: string;
  [member: string]: unknown;
}

export interface OverlayOptions {
  /** Name of the template. */
  template?: string;
  /** What the overlay covers; the whole app by default. */
  $appendTo?: JQuery;
  templateOptions?: OverlayContent;
}

const ROOT = '#tarvo';

/** Covers the app or a part of it while something must not be disturbed. Each caller has a key of its own. */
export class OverlayManager {
  readonly #overlays = new Map<string, JQuery>();

  /** Shows an overlay; false when one of this key is on show already. */
  show(key: string, options: OverlayOptions = {}): false | undefined {
    if (this.#overlays.has(key)) return false;
    const { template = 'overlay-default', $appendTo = $(ROOT), templateOptions } = options;
    const markup = render(app.template.get(template) ?? app.template.empty, templateOptions);
    this.#overlays.set(key, $(markup).appendTo($appendTo));
    return undefined;
  }

  /** Takes an overlay away, at once or fading. Its key is free from now on. */
  hide(key: string, { animate = false } = {}): void {
    const $overlay = this.#overlays.get(key);
    this.#overlays.delete(key);
    if (animate) fadeOut($overlay);
    else $overlay?.remove();
  }

  hideAll(): void {
    for (const key of this.#overlays.keys()) this.hide(key);
  }

  /** Whether the whole app is covered. */
  isActiveGlobal(): boolean {
    return [...this.#overlays.values()].some(($overlay) => $overlay.parent().is(ROOT));
  }
}

function fadeOut($overlay?: JQuery): void {
  for (const element of $overlay ?? []) {
    element.classList.add('overlay--leaving');
    const fading = element.animate({ opacity: 0 }, { duration: 500, easing: 'ease' });
    fading.onfinish = () => element.remove();
  }
}
