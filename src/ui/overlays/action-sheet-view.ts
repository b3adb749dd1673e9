/*
 * Shows a popup list of choices and reports the index of the tapped one through a callback. The
 * static show method packs its arguments into options and has the app create the view, whose
 * initialize adds the cancel text.
 */
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { type PopupOptions, PopupView } from './popup-view';

export interface ActionSheetOptions extends PopupOptions {
  /** Texts of the choices. */
  items?: string[];
  /** Called with the index of the choice, starting at 0. */
  onSelect?: (index: number) => void;
  cancelText?: string;
  /** Index of a destructive choice. */
  destructiveIndex?: number;
}

/** A list of choices over the screen. */
export class ActionSheetView extends PopupView {
  declare options: ActionSheetOptions;
  override _stringType = 'actionsheet';
  override template = 'actionsheet';

  static show(
    title: string,
    items: string[],
    onSelect?: ActionSheetOptions['onSelect'],
    onCancel?: ActionSheetOptions['onCancel'],
    destructiveIndex?: number,
  ): ActionSheetView {
    const options = { title, items, onSelect, onCancel, destructiveIndex };
    return app.view.createView({ name: ActionSheetView, ...options });
  }

  override initialize(options: ActionSheetOptions): void {
    // An empty cancelText is kept, because only null and undefined get the default.
    options.cancelText ??= app.lang.get('LBL_CANCEL_BUTTON_LABEL');
    super.initialize(options);
  }

  /**
   * Handlers in own come last, so one for the same event and selector replaces this one.
   */
  override events(own: DomEvents = {}): DomEvents {
    return super.events({ 'click .item': this.onSelect, ...own });
  }

  /**
   * The sheet is gone before the callback runs, so the callback can open another popup. An item
   * with the data-index "2" reports the number 2.
   */
  onSelect({ currentTarget }: JQuery.TriggeredEvent): void {
    this.dispose();
    this.options.onSelect?.(Number(currentTarget.dataset.index));
  }
}
