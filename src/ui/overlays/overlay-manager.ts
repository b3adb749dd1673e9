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
  /** Keeps keyboards and screen readers out of what is covered, too. Nothing in the overlay reaches them then. */
  isInert?: boolean;
  templateOptions?: OverlayContent;
}

const ROOT = '#tarvo';

/** Covers the app or a part of it while something must not be disturbed. Each caller has a key of its own. */
export class OverlayManager {
  readonly #overlays = new Map<string, { $overlay: JQuery; isInert: boolean }>();

  /** Shows an overlay; false when one of this key is on show already. */
  show(key: string, options: OverlayOptions = {}): false | undefined {
    if (this.#overlays.has(key)) return false;
    const { template = 'overlay-default', $appendTo = $(ROOT), isInert = false, templateOptions } = options;
    const markup = render(app.template.get(template) ?? app.template.empty, templateOptions);
    this.#overlays.set(key, { $overlay: $(markup).appendTo($appendTo), isInert });
    if (isInert) $appendTo.prop('inert', true);
    return undefined;
  }

  /** Takes an overlay away, at once or fading. Its key is free from now on. */
  hide(key: string, { animate = false } = {}): void {
    const { $overlay, isInert } = this.#overlays.get(key) ?? {};
    this.#overlays.delete(key);
    if (isInert) $overlay?.parent().prop('inert', false);
    if (animate) fadeOut($overlay);
    else $overlay?.remove();
  }

  hideAll(): void {
    for (const key of this.#overlays.keys()) this.hide(key);
  }

  /** Whether the whole app is covered. */
  isActiveGlobal(): boolean {
    return [...this.#overlays.values()].some(({ $overlay }) => $overlay.parent().is(ROOT));
  }
}

function fadeOut($overlay?: JQuery): void {
  for (const element of $overlay ?? []) {
    element.classList.add('overlay--leaving');
    const fading = element.animate({ opacity: 0 }, { duration: 500, easing: 'ease' });
    fading.onfinish = () => element.remove();
  }
}
