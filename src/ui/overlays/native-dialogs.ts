import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import type { DialogPlatform } from './dialogs';

/** The number for a dialog that was closed without a button. */
const NO_BUTTON = 0;

/**
 * The phone's native dialogs. The phone decides how they look, and which button has the focus, so it only gets hints. A dialog
 * that the phone can't show counts as closed, because the app is waiting for its end.
 */
export const nativeDialogs: DialogPlatform = {
  showAlert: (...dialog) => callNative('Dialogs', 'alert', ...dialog).catch(endWith(undefined)),
  showConfirm(message, title, buttonLabels, { isDestructive = false, safeButton }) {
    const hints: [boolean?, number?] =
      safeButton === undefined ? (isDestructive ? [true] : []) : [isDestructive, safeButton];
    return callNative('Dialogs', 'confirm', message, title, buttonLabels, ...hints).catch(endWith(NO_BUTTON));
  },
  showPrompt: (...dialog) =>
    callNative('Dialogs', 'prompt', ...dialog).catch(endWith({ buttonIndex: NO_BUTTON })),

  async showActionSheet(labels, title) {
    const options = {
      title,
      buttonLabels: labels,
      addCancelButtonWithLabel: app.lang.get('LBL_CANCEL_BUTTON_LABEL'),
      androidEnableCancelButton: true,
    };
    const button = await callNative('ActionSheet', 'show', options).catch(() => undefined);
    const index = Number(button) - 1;
    // The cancel button comes after the choices.
    return index in labels ? index : undefined;
  },
};

/** Logs why the phone couldn't show a dialog, and returns the answer of a closed one. */
function endWith<Answer>(answer: Answer): (error: unknown) => Answer {
  return (error) => {
    logError('The phone could not show a dialog', error);
    return answer;
  };
}
