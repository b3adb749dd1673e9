import { ActionSheetView } from './action-sheet-view';
import { DialogBoxView } from './dialog-box-view';
import type { DialogPlatform } from './dialogs';

/** The app's own dialogs, for a browser. */
export const webDialogs: DialogPlatform = {
  showAlert: (message, title, buttonLabel) =>
    new Promise((resolve) => {
      DialogBoxView.show({
        title,
        message,
        buttonLabels: [buttonLabel],
        onAnswer: () => resolve(),
        onCancel: resolve,
      });
    }),

  showConfirm: (message, title, buttonLabels) =>
    new Promise((resolve) => {
      DialogBoxView.show({ title, message, buttonLabels, onAnswer: resolve, onCancel: () => resolve(1) });
    }),

  showActionSheet: (labels, title) =>
    new Promise((resolve) => {
      ActionSheetView.show(title, labels, resolve, () => resolve(undefined));
    }),

  showPrompt: (message, title, buttonLabels, _defaultText, inputStyle) =>
    new Promise((resolve) => {
      DialogBoxView.show({
        title,
        message,
        buttonLabels,
        inputType: inputStyle === 3 ? 'password' : 'text',
        onAnswer: (buttonIndex, text) =>
          resolve(buttonIndex === 2 ? { buttonIndex, input1: text } : { buttonIndex }),
        onCancel: () => resolve({ buttonIndex: 1 }),
      });
    }),
};
