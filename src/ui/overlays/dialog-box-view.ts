import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { type PopupOptions, PopupView } from './popup-view';

export interface DialogBoxOptions extends PopupOptions {
  buttonLabels: string[];
  /** The last button deletes something permanently. */
  isDestructive?: boolean;
  /** Number of the button that gets the focus: the first, unless set. With 0, none has it. */
  safeButton?: number;
  /** Shows an input of this type. */
  inputType?: 'text' | 'password';
  /** Initial value of the input. */
  inputText?: string;
  /** Called with the number of the pressed button, starting at 1, and the text. */
  onAnswer: (buttonIndex: number, text?: string) => void;
}

/**
 * A message with buttons, and optionally a text input. Like a dialog of the phone, it waits for the user even if the
 * screen changes: the message may come from work in the background, while another screen is about to open.
 */
export class DialogBoxView extends PopupView {
  declare options: DialogBoxOptions;
  override _stringType = 'dialog-box';
  override template = 'dialog-box';
  readonly outlivesScreen = true;

  static show(options: DialogBoxOptions): DialogBoxView {
    return app.view.createView({ ...options, name: DialogBoxView });
  }

  override initialize(options: DialogBoxOptions): void {
    super.initialize(options);
    const { safeButton } = options;
    if (safeButton !== undefined) (this.$('.popup__button')[safeButton - 1] ?? this.el).focus();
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
