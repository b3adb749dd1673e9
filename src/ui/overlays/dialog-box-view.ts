import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { type PopupOptions, PopupView } from './popup-view';

export interface DialogBoxOptions extends PopupOptions {
  message: string;
  buttonLabels: string[];
  /** The last button takes something away for good. */
  isDestructive?: boolean;
  /** Asks for a text. */
  inputType?: 'text' | 'password';
  /** The answer to begin with. */
  inputText?: string;
  /** Gets the pressed button, from 1, and the text. */
  onAnswer: (buttonIndex: number, text?: string) => void;
}

/** A message with buttons, and a line for an answer when one is wanted. */
export class DialogBoxView extends PopupView {
  declare options: DialogBoxOptions;
  override _stringType = 'dialog-box';
  override template = 'dialog-box';

  static show(options: DialogBoxOptions): DialogBoxView {
    return app.view.createView({ ...options, name: DialogBoxView });
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({ 'click .popup__button': this.onAnswer, ...own });
  }

  onAnswer(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const text = this.$('input').val();
    this.dispose();
    this.options.onAnswer(Number(event.currentTarget.dataset.index) + 1, text?.toString());
  }
}
