import { app } from '../../framework/app';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

export interface ActionSheetViewOptions extends TarvoViewOptions {
  title?: string;
  /** Texts of the choices. */
  items?: string[];
  /** Gets the index of the choice, from 0. */
  onSelect?: (index: number) => void;
  onCancel?: () => void;
  cancelText?: string;
}

/** A list of choices over the screen. Making it shows it. */
export class ActionSheetView extends StaticView {
  declare options: ActionSheetViewOptions;

  static show(
    title: string,
    items: string[],
    onSelect?: ActionSheetViewOptions['onSelect'],
    onCancel?: ActionSheetViewOptions['onCancel'],
  ): ActionSheetView {
    return app.view.createView({ name: ActionSheetView, title, items, onSelect, onCancel });
  }

  /** Closes the sheet as its cancel button does. */
  onClose(): void {}
}
