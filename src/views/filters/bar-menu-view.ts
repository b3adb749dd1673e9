import { clamp } from 'lodash-es';
import { isDirectionLTR } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { type PopupOptions, PopupView } from '../../ui/overlays/popup-view';

export interface Choice {
  id: string;
  name: string;
  hint?: string;
  isActive: boolean;
}

export interface BarMenuOptions extends PopupOptions {
  /** Finds the button under which the menu opens: the bar can be drawn again meanwhile. */
  getAnchor: () => HTMLElement | null;
  getChoices: () => Choice[];
  onSelect: (id: string) => void;
  /** Makes a new choice; not given where the user can't. */
  onCreate?: () => void;
  /** Tries again to load the choices. */
  onReload?: () => void;
}

/** Space between the menu and its button, and the edges of the screen. */
const GAP = 6;

/** A menu of the bar above a list. A tap beside it closes it, and does nothing else. */
export class BarMenuView extends PopupView {
  declare options: BarMenuOptions;
  override className = 'popup bar-menu';

  static open(options: BarMenuOptions): BarMenuView {
    return app.view.createView({ ...options, name: BarMenuView });
  }

  override initialize(options: BarMenuOptions): void {
    super.initialize(options);
    const anchor = options.getAnchor();
    if (anchor) this.#place(anchor.getBoundingClientRect());
    // The button may stand somewhere else now.
    window.addEventListener('resize', this.#onResize);
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      click: this.onBackdropClick,
      'click .item[value]': ({ currentTarget }) =>
        this.#close(() => this.options.onSelect(currentTarget.value)),
      'click .filter-create': () => this.#close(() => this.options.onCreate?.()),
      'click .filters-reload': () => this.options.onReload?.(),
      ...own,
    });
  }

  get choices(): Choice[] {
    return this.options.getChoices();
  }

  get canCreate(): boolean {
    return this.options.onCreate !== undefined;
  }

  #place({ left, right, bottom }: DOMRect): void {
    const width = this.el.offsetWidth;
    const start = isDirectionLTR() ? left : right - width;
    this.el.style.left = `${clamp(start, GAP, window.innerWidth - width - GAP)}px`;
    this.el.style.setProperty('--top', `${bottom + GAP}px`);
  }

  readonly #onResize = () => this.onCancel();

  /** The dialog itself is the target only beside its content. */
  onBackdropClick({ target }: JQuery.ClickEvent): void {
    if (target === this.el) this.onCancel();
  }

  #close(goOn: () => void): void {
    this.onCancel();
    goOn();
  }

  /** Shows the choices as they are now; the focus stays on the same one. */
  refresh(): void {
    const focused = document.activeElement?.getAttribute('value') ?? '';
    this.render();
    this.$(`.item[value="${CSS.escape(focused)}"]`).trigger('focus');
  }

  /** Says how the request for more choices is doing. */
  showProgress(state: 'loading' | 'failed'): void {
    this.$('.filters-preloader').toggleClass('hide', state !== 'loading');
    this.$('.filters-fetching-error').toggleClass('hide', state !== 'failed');
  }

  protected override _dispose(): void {
    window.removeEventListener('resize', this.#onResize);
    super._dispose();
    // The browser has given the focus to the button that was pressed, if that is still there.
    if (document.activeElement === document.body) this.options.getAnchor()?.focus();
  }
}
