/*
 * Lays hints over the page for one tutorial step. Opening appends the layer to the body, draws the
 * marks at the places of the live controls, and registers the view as active; closing notes the
 * step as seen and disposes of the view after the fade. The class `on` tells an open layer from
 * one that is fading out.
 */
import { isDirectionLTR } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isTextInput } from '../../framework/utils/browser';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { TutorialMark } from '../../ui/tutorial/tutorial-steps';
import { placeMark, placeText } from './place-mark';

interface TutorialOverlayOptions extends TarvoViewOptions {
  marks: TutorialMark[];
  stepKey: string;
}

const FADE = 300;
/** Screen readers use these keys for their own commands. */
const MODIFIERS = ['Alt', 'CapsLock', 'Control', 'Insert', 'Meta', 'Shift'];
const GLOW_RADIUS = 20;
const SVG = 'http://www.w3.org/2000/svg';

/** Marks over the screen that explain its controls. A tap or a swipe anywhere closes them, and so does any key. */
export class TutorialOverlayView extends StaticView {
  declare options: TutorialOverlayOptions;
  override _stringType = 'tutorial';
  override template = 'tutorial';

  /**
   * Both closing and disposal abort it, since the view may be disposed of without being closed
   * first. A second abort does nothing.
   */
  readonly #life = new AbortController();

  override initialize(options: TutorialOverlayOptions): void {
    super.initialize(options);
    this.el.id = 'tutorial__view';
    // The layer has to be in the document before the first drawing: detached, it and its texts
    // would measure 0, and `placeText` would get wrong sizes.
    document.body.append(this.el);
    this.listenTo(app.events, 'app:orientation:changed', () => this.#draw());
    this.#draw();
    // Reading the size forces a layout, so that the layer fades in from its current state.
    this.el.offsetWidth;
    this.el.classList.add('on');
    app.activeComponents.add(this);
    // Capturing on the document comes before the handlers of the elements in it, so `onClose` can
    // stop a key before a covered control gets it.
    document.addEventListener('keydown', (event) => this.#onKeyDown(event), {
      capture: true,
      signal: this.#life.signal,
    });
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({ click: this.onClose, touchmove: this.onClose, ...own });
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (MODIFIERS.includes(event.key)) return;
    // The key would press what the marks cover. Only a text that the user is typing goes on.
    this.onClose(isTextInput(document.activeElement) ? undefined : event);
  }

  /**
   * A swipe calls this many times. Its events are swallowed even during the fade, but the check of
   * `on` lets the step be noted and the disposal be scheduled only once. Without an event, the
   * layer closes and the key still reaches the text field.
   */
  onClose(event?: Pick<Event, 'preventDefault' | 'stopPropagation'>): void {
    event?.preventDefault();
    event?.stopPropagation();
    if (!this.el.classList.contains('on')) return;
    app.tutorial.noteSeen(this.options.stepKey);
    app.activeComponents.remove(this);
    this.#life.abort();
    this.el.classList.remove('on');
    setTimeout(() => this.dispose(), FADE);
  }

  protected override _dispose(): void {
    this.#life.abort();
    app.tutorial.instance = undefined;
    super._dispose();
  }

  #draw(): void {
    this.render();
    for (const mark of this.options.marks) this.#drawMark(mark);
  }

  /**
   * Draws nothing if the control or the symbol isn't found. The symbol's size places the mark, and
   * the mark's box then places the text.
   */
  #drawMark(mark: TutorialMark): void {
    const control = app.tutorial.getItem(mark.selector);
    const symbol = this.el.querySelector(`#${mark.customMarker ?? 'marker'}`);
    if (!control || !symbol) return;
    const [width, height] = [Number(symbol.getAttribute('width')), Number(symbol.getAttribute('height'))];
    const isRtl = !isDirectionLTR();
    const { left, top } = placeMark(mark, control.getBoundingClientRect(), width, isRtl);
    const use = this.#add('#tutorial-marks', 'use', { href: `#${symbol.id}` });
    // Right to left, the symbol is mirrored about its own origin, so it moves by its width first:
    // with left 100 and width 40, it starts at 140 and reaches back to 100.
    use.setAttribute(
      'transform',
      `translate(${isRtl ? left + width : left},${top}) scale(${isRtl ? -1 : 1},1)`,
    );
    if (!mark.customMarker) {
      const place = { cx: left + GLOW_RADIUS + 2, cy: top + GLOW_RADIUS + 2, r: GLOW_RADIUS };
      this.#add('#marker-glow', 'circle', { class: 'marker-glow', fill: 'black', ...place });
    }

    const text = document.createElement('div');
    text.className = 'text';
    text.textContent = app.lang.get(mark.text, undefined, { brandName: app.config.brandName });
    this.el.querySelector('#tutorial-content')?.append(text);
    // The text can be measured only now that it is filled and appended.
    const size = { width: text.offsetWidth, height: text.offsetHeight };
    const window = { width: this.el.clientWidth, height: this.el.clientHeight };
    const place = placeText({ left, top, width, height }, size, window);
    Object.assign(text.style, { left: `${place.left}px`, top: `${place.top}px`, textAlign: place.align });
  }

  /**
   * Without the SVG namespace, a `use` or a `circle` would be an unknown HTML element and draw
   * nothing.
   */
  #add(parent: string, name: string, attributes: Record<string, string | number>): Element {
    const element = document.createElementNS(SVG, name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
    this.el.querySelector(parent)?.append(element);
    return element;
  }
}
