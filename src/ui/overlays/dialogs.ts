import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    dialogs: Dialogs;
  }
}

export interface AlertDialogOptions {
  title?: string;
  /** Text of the one button. */
  buttonLabels?: string;
  /** Called when the dialog has closed. */
  callback?: () => void;
}

/** Buttons count from 1, and the second one means yes. */
export interface ConfirmOptions {
  title?: string;
  /** What happens when the user agrees, as the text of the second button: a verb. The first one cancels. */
  action?: string;
  buttonLabels?: string[];
  callback?: (buttonIndex: number) => void;
  /** Yes takes something away for good, and looks like it. */
  isDestructive?: boolean;
}

/** Choices count from 0. */
export interface ActionSheetChoice {
  title?: string;
  onSelectCb?: (index: number) => void;
  onCancelCb?: () => void;
  /** Index of a choice that takes something away, and looks like it. */
  destructiveIndex?: number;
}

/** The pressed button, from 1, and the text; no text when the user has cancelled. */
export interface PromptAnswer {
  buttonIndex: number;
  input1?: string;
}

/** How a text is asked for: 1 shows it, 3 hides it as a password. */
export type InputStyle = 1 | 3;

export interface PromptOptions {
  title?: string;
  defaultText?: string;
  inputStyle?: InputStyle;
  buttonLabels?: string[];
  callback?: (answer: PromptAnswer) => void;
}

/** Shows the dialogs: the phone, or the app itself in a browser. */
export interface DialogPlatform {
  showAlert(message: string, title: string, buttonLabel: string): Promise<void>;
  showConfirm(
    message: string,
    title: string,
    buttonLabels: string[],
    isDestructive: boolean,
  ): Promise<number>;
  /** Gives the index of the choice, or nothing when the user has cancelled. */
  showActionSheet(labels: string[], title: string, destructiveIndex?: number): Promise<number | undefined>;
  showPrompt(
    message: string,
    title: string,
    buttonLabels: string[],
    defaultText: string,
    inputStyle: InputStyle,
  ): Promise<PromptAnswer>;
}

/** Asks the user something and waits for the answer. */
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

  /** True when the second button was pressed. */
  async showConfirm(message: string, options: ConfirmOptions = {}): Promise<boolean> {
    const {
      title = app.lang.get('LBL_CONFIRM'),
      action,
      buttonLabels = action
        ? [...getTexts('LBL_CANCEL_BUTTON_LABEL'), action]
        : getTexts('LBL_NO', 'LBL_YES'),
    } = options;
    const isDestructive = Boolean(options.isDestructive);
    const buttonIndex = await this.#platform.showConfirm(message, title, buttonLabels, isDestructive);
    options.callback?.(buttonIndex);
    return buttonIndex === 2;
  }

  /** Gives the index of the choice, or nothing when the user has cancelled. */
  async showActionSheet(labels: string[], options: ActionSheetChoice = {}): Promise<number | undefined> {
    const { title = '', destructiveIndex } = options;
    const index = await this.#platform.showActionSheet(labels, title, destructiveIndex);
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
    const answer = await this.#platform.showPrompt(message, title, buttonLabels, defaultText, inputStyle);
    options.callback?.(answer);
  }
}

function getTexts(...labels: string[]): string[] {
  return labels.map((label) => app.lang.get(label));
}
