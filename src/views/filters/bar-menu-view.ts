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
  /** Finds the menu's button. The bar may be redrawn while the menu is open. */
  getAnchor: () => HTMLElement | null;
  getChoices: () => Choice[];
  onSelect: (id: string) => void;
  /** Creates a new entry. Not set if the user can't create any. */
  onCreate?: () => void;
  /** Loads the entries again. */
  onReload?: () => void;
}

/** Space between the menu and its button. */
const GAP = 6;
/** Least space between the menu and the edges of the screen. */
const MARGIN = 16;

/** A menu of the bar above a list. A tap outside closes it and has no other effect. */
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
    // The button may have moved.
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
    this.el.style.left = `${clamp(start, MARGIN, window.innerWidth - width - MARGIN)}px`;
    this.el.style.setProperty('--top', `${bottom + GAP}px`);
  }

  readonly #onResize = () => this.onCancel();

  /** The dialog element is only the event target when the tap is outside its content. */
  onBackdropClick({ target }: JQuery.ClickEvent): void {
    if (target === this.el) this.onCancel();
  }

  #close(goOn: () => void): void {
    this.onCancel();
    goOn();
  }

  /** Redraws the entries and keeps the focus on the current one. */
  refresh(): void {
    const focused = document.activeElement?.getAttribute('value') ?? '';
    this.render();
    this.$(`.item[value="${CSS.escape(focused)}"]`).trigger('focus');
  }

  /** Shows the state of the request for more entries. */
  showProgress(state: 'loading' | 'failed'): void {
    this.$('.filters-preloader').toggleClass('hide', state !== 'loading');
    this.$('.filters-fetching-error').toggleClass('hide', state !== 'failed');
  }

  protected override _dispose(): void {
    window.removeEventListener('resize', this.#onResize);
    super._dispose();
    // When the dialog closes, the browser returns the focus to the button, unless the button has been redrawn.
    if (document.activeElement === document.body) this.options.getAnchor()?.focus();
  }
}
