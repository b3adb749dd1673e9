import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    dialogs: Dialogs;
  }
}

export interface AlertDialogOptions {
  title?: string;
  /** Text of the only button. */
  buttonLabels?: string;
  /** Called when the dialog has closed. */
  callback?: () => void;
}

/** Buttons are numbered from 1. The second one means yes. */
export interface ConfirmOptions {
  title?: string;
  /** Text of the second button, which confirms: a verb for what happens. The first button cancels. */
  action?: string;
  buttonLabels?: string[];
  callback?: (buttonIndex: number) => void;
  /** The action deletes something permanently. Its button is styled accordingly. */
  isDestructive?: boolean;
  /** The answer that loses nothing. Its button gets the focus: the first, unless set. 0 if each answer loses something. */
  safeButton?: 0 | 1 | 2;
  /** Closes the question without an answer. The phone's own dialogs stay open. */
  signal?: AbortSignal;
}

/** Choices are numbered from 0. */
export interface ActionSheetChoice {
  title?: string;
  onSelectCb?: (index: number) => void;
  onCancelCb?: () => void;
  /** Index of a destructive choice, which is styled accordingly. */
  destructiveIndex?: number;
}

/** The number of the pressed button, starting at 1, and the text. There is no text when the user cancels. */
export interface PromptAnswer {
  buttonIndex: number;
  input1?: string;
}

/** The type of input: 1 shows the text, 3 hides it like a password. */
export type InputStyle = 1 | 3;

export interface PromptOptions {
  title?: string;
  defaultText?: string;
  inputStyle?: InputStyle;
  buttonLabels?: string[];
  callback?: (answer: PromptAnswer) => void;
}

/** Shows the dialogs: natively on a phone, or with the app's own views in a browser. */
export interface DialogPlatform {
  showAlert(message: string, title: string, buttonLabel: string): Promise<void>;
  showConfirm(
    message: string,
    title: string,
    buttonLabels: string[],
    options: Pick<ConfirmOptions, 'isDestructive' | 'safeButton' | 'signal'>,
  ): Promise<number>;
  /** Returns the index of the choice, or undefined when the user cancels. */
  showActionSheet(labels: string[], title: string, destructiveIndex?: number): Promise<number | undefined>;
  showPrompt(
    message: string,
    title: string,
    buttonLabels: string[],
    defaultText: string,
    inputStyle: InputStyle,
  ): Promise<PromptAnswer>;
}

/** Asks the user a question and waits for the answer. */
export class Dialogs {
  readonly #platform: DialogPlatform;

  constructor(platform: DialogPlatform) {
    this.#platform = platform;
  }

  async showAlert(message: string, options: AlertDialogOptions = {}): Promise<void> {
    const { title = app.lang.get('LBL_WARNING'), buttonLabels = app.lang.get('LBL_OK') } = options;
    await this.#platform.showAlert(message, title, buttonLabels);
    options.callback?.();
  }

  /** Resolves to true when the user pressed the second button. */
  async showConfirm(message: string, options: ConfirmOptions = {}): Promise<boolean> {
    const {
      title = app.lang.get('LBL_CONFIRM'),
      action,
      buttonLabels = action
        ? [...getTexts('LBL_CANCEL_BUTTON_LABEL'), action]
        : getTexts('LBL_NO', 'LBL_YES'),
    } = options;
    const buttonIndex = await ask(this.#platform.showConfirm(message, title, buttonLabels, options));
    options.callback?.(buttonIndex);
    return buttonIndex === 2;
  }

  /** Returns the index of the choice, or undefined when the user cancels. */
  async showActionSheet(labels: string[], options: ActionSheetChoice = {}): Promise<number | undefined> {
    const { title = '', destructiveIndex } = options;
    const index = await ask(this.#platform.showActionSheet(labels, title, destructiveIndex));
    if (index === undefined) options.onCancelCb?.();
    else options.onSelectCb?.(index);
    return index;
  }

  async showPrompt(message = '', options: PromptOptions = {}): Promise<void> {
    const {
      title = app.lang.get('LBL_CONFIRM'),
      buttonLabels = getTexts('LBL_CANCEL_BUTTON_LABEL', 'LBL_OK'),
      defaultText = '',
      inputStyle = 1,
    } = options;
    const answer = await ask(
      this.#platform.showPrompt(message, title, buttonLabels, defaultText, inputStyle),
    );
    options.callback?.(answer);
  }
}

/** "Delete this record?" must not end up over another record. */
function ask<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return answer.finally(app.interruptions.hold());
}

function getTexts(...labels: string[]): string[] {
  return labels.map((label) => app.lang.get(label));
}
