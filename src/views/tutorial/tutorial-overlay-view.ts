import { isDirectionLTR } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { TutorialMark } from '../../ui/tutorial/tutorial-steps';
import { placeMark, placeText } from './place-mark';

interface TutorialOverlayOptions extends TarvoViewOptions {
  marks: TutorialMark[];
  stepKey: string;
}

const FADE = 300;
const GLOW_RADIUS = 20;
const SVG = 'http://www.w3.org/2000/svg';

/** Marks over the screen that explain its controls. A tap or a swipe anywhere closes them. */
export class TutorialOverlayView extends StaticView {
  declare options: TutorialOverlayOptions;
  override _stringType = 'tutorial';
  override template = 'tutorial';

  override initialize(options: TutorialOverlayOptions): void {
    super.initialize(options);
    this.el.id = 'tutorial__view';
    document.body.append(this.el);
    this.listenTo(app.events, 'app:orientation:changed', () => this.#draw());
    this.#draw();
    // Reading the size forces a layout, so that the layer fades in from its current state.
    this.el.offsetWidth;
    this.el.classList.add('on');
    app.activeComponents.add(this);
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({ click: this.onClose, touchmove: this.onClose, ...own });
  }

  onClose(event?: JQuery.TriggeredEvent): void {
    event?.preventDefault();
    event?.stopPropagation();
    if (!this.el.classList.contains('on')) return;
    app.tutorial.noteSeen(this.options.stepKey);
    app.activeComponents.remove(this);
    this.el.classList.remove('on');
    setTimeout(() => this.dispose(), FADE);
  }

  protected override _dispose(): void {
    app.tutorial.instance = undefined;
    super._dispose();
  }

  #draw(): void {
    this.render();
    for (const mark of this.options.marks) this.#drawMark(mark);
  }

  #drawMark(mark: TutorialMark): void {
    const control = app.tutorial.getItem(mark.selector);
    const symbol = this.el.querySelector(`#${mark.customMarker ?? 'marker'}`);
    if (!control || !symbol) return;
    const [width, height] = [Number(symbol.getAttribute('width')), Number(symbol.getAttribute('height'))];
    const isRtl = !isDirectionLTR();
    const { left, top } = placeMark(mark, control.getBoundingClientRect(), width, isRtl);
    const use = this.#add('#tutorial-marks', 'use', { href: `#${symbol.id}` });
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
    const size = { width: text.offsetWidth, height: text.offsetHeight };
    const window = { width: this.el.clientWidth, height: this.el.clientHeight };
    const place = placeText({ left, top, width, height }, size, window);
    Object.assign(text.style, { left: `${place.left}px`, top: `${place.top}px`, textAlign: place.align });
  }

  #add(parent: string, name: string, attributes: Record<string, string | number>): Element {
    const element = document.createElementNS(SVG, name);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
    this.el.querySelector(parent)?.append(element);
    return element;
  }
}
