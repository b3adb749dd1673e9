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
  buttonLabels?: string[];
  callback?: (buttonIndex: number) => void;
}

/** Choices count from 0. */
export interface ActionSheetOptions {
  title?: string;
  onSelectCb?: (index: number) => void;
  onCancelCb?: () => void;
}

/** The pressed button, from 1, and the text; no text when the user has cancelled. */
export interface PromptAnswer {
  buttonIndex: number;
  input1?: string;
}

export interface PromptOptions {
  title?: string;
  defaultText?: string;
  /** 1 is plain text, 3 a password. */
  inputStyle?: number;
  buttonLabels?: string[];
  callback?: (answer: PromptAnswer) => void;
}

/** Asks the user something and waits for the answer: the phone's own dialogs, or the app's in a browser. */
export class Dialogs {
  showAlert(_message: string, _options: AlertDialogOptions = {}): void {}

  /** True when the second button was pressed. */
  async showConfirm(_message: string, _options: ConfirmOptions = {}): Promise<boolean> {
    return false;
  }

  showActionSheet(_labels: string[], _options: ActionSheetOptions = {}): void {}

  showPrompt(_message = '', _options: PromptOptions = {}): void {}
}
