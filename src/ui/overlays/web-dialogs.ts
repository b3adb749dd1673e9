/*
 * Turns the callbacks of the dialog views into promises. Each function shows one view and resolves
 * when the user answers or cancels, so the caller gets a result either way. What a cancellation
 * gives depends on the function.
 */
import { app } from '../../framework/app';
import { ActionSheetView } from './action-sheet-view';
import { DialogBoxView } from './dialog-box-view';
import type { DialogPlatform } from './dialogs';

/** The app's own dialogs, used in a browser. */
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

  showConfirm: (message, title, buttonLabels, { isDestructive, safeButton, signal }) =>
    new Promise((resolve) => {
      const onCancel = () => resolve(0);
      const buttons = { buttonLabels, isDestructive, safeButton };
      const dialog = DialogBoxView.show({ title, message, ...buttons, onAnswer: resolve, onCancel });
      // The abort takes the path of a cancellation and gives 0. After an answer, resolving again
      // has no effect.
      signal?.addEventListener('abort', () => app.activeComponents.close(dialog), { once: true });
    }),

  showActionSheet: (labels, title, destructiveIndex) =>
    new Promise((resolve) => {
      ActionSheetView.show(title, labels, resolve, () => resolve(undefined), destructiveIndex);
    }),

  showPrompt: (message, title, buttonLabels, defaultText, inputStyle) =>
    new Promise((resolve) => {
      DialogBoxView.show({
        title,
        message,
        buttonLabels,
        inputType: inputStyle === 3 ? 'password' : 'text',
        inputText: inputStyle === 3 ? '' : defaultText,
        // Only button 2 submits the text. Button 1 gives just its number, the same result as
        // cancelling.
        onAnswer: (buttonIndex, text) =>
          resolve(buttonIndex === 2 ? { buttonIndex, input1: text } : { buttonIndex }),
        onCancel: () => resolve({ buttonIndex: 1 }),
      });
    }),
};
