import $ from 'jquery';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';

declare module '../../framework/app' {
  interface Services {
    overlayManager: OverlayManager;
  }
}

/** The content of the default overlay. Without any, it is invisible and catches every touch. */
export interface OverlayContent {
  spinner?: boolean;
  /** Hides everything below it completely. */
  tint?: boolean;
  /** Key of the text in the middle. */
  message?: string;
  /** "overlay--visible" darkens the content below. */
  additionalClass?: string;
  [member: string]: unknown;
}

export interface OverlayOptions {
  /** Name of the template. */
  template?: string;
  /** The element to cover. Defaults to the whole app. */
  $appendTo?: JQuery;
  /** Also blocks keyboards and screen readers. They can't reach the content of the overlay either. */
  isInert?: boolean;
  templateOptions?: OverlayContent;
}

const ROOT = '#tarvo';

/** Covers the app, or a part of it, while the user must not interact with it. Each caller uses its own key. */
export class OverlayManager {
  readonly #overlays = new Map<string, { $overlay: JQuery; isInert: boolean }>();

  /** Shows an overlay. Returns false when one with this key is already visible. */
  show(key: string, options: OverlayOptions = {}): false | undefined {
    if (this.#overlays.has(key)) return false;
    const { template = 'overlay-default', $appendTo = $(ROOT), isInert = false, templateOptions } = options;
    const markup = render(app.template.get(template) ?? app.template.empty, templateOptions);
    this.#overlays.set(key, { $overlay: $(markup).appendTo($appendTo), isInert });
    if (isInert) $appendTo.prop('inert', true);
    return undefined;
  }

  /** Removes an overlay, optionally with a fade. Its key can be used again immediately. */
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
