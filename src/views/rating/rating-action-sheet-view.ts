import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { type PopupOptions, PopupView } from '../../ui/overlays/popup-view';

export interface RatingActionSheetOptions extends PopupOptions {
  onSelect?: (rating: { rateCount: number }) => void;
  onRateAppSelect?: () => void;
  /** Address of the app in the platform's store, if known. */
  storeUrl?: string;
}

/** Asks the user to rate the app, and offers the store after a good rating. */
export class RatingActionSheetView extends PopupView {
  declare options: RatingActionSheetOptions;
  override _stringType = 'nps-actionsheet';
  override template = 'nps-actionsheet';
  readonly ratings = [1, 2, 3, 4, 5];
  rateCount = 0;
  ratingMsg = '';
  /** Shows a thank-you message, then closes. */
  confirmVisible = false;
  /** Offers to rate the app in the store. */
  rateAppVisible = false;

  static show(options: Omit<RatingActionSheetOptions, 'name' | 'type'>): RatingActionSheetView {
    return app.view.createView({ ...options, name: RatingActionSheetView });
  }

  override initialize(options: RatingActionSheetOptions): void {
    const { productName } = app.config;
    this.ratingMsg = app.lang.get('LBL_NPS_RATING_MSG', undefined, { productName });
    options.title ??= this.ratingMsg;
    super.initialize(options);
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({
      'click .rate-btn': this.onRate,
      'click .submit-rate-app': this.onRateAppSelect,
      'click .cancel-rate-app': this.dispose,
      ...own,
    });
  }

  onRate({ currentTarget }: JQuery.TriggeredEvent): void {
    this.rateCount = Number(currentTarget.dataset.index) + 1;
    this.options.onSelect?.({ rateCount: this.rateCount });
    const { minRatingForStore, autoCloseTimeout } = app.config.nps;
    this.rateAppVisible = Boolean(this.options.storeUrl) && this.rateCount >= minRatingForStore;
    this.confirmVisible = !this.rateAppVisible;
    this.render();
    // The star with the focus is gone, and a screen reader is to read the new text.
    this.el.ariaLabel = this.$('.popup__message').text();
    this.el.focus();
    if (this.confirmVisible) setTimeout(() => this.dispose(), autoCloseTimeout);
  }

  onRateAppSelect(): void {
    this.options.onRateAppSelect?.();
    this.dispose();
  }
}
