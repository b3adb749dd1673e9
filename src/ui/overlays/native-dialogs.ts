import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import type { DialogPlatform } from './dialogs';

/** The phone's native dialogs. The phone decides how they look, so "destructive" is only a hint. */
export const nativeDialogs: DialogPlatform = {
  showAlert: (...dialog) => callNative('Dialogs', 'alert', ...dialog),
  showConfirm: (message, title, buttonLabels, isDestructive) =>
    isDestructive
      ? callNative('Dialogs', 'confirm', message, title, buttonLabels, true)
      : callNative('Dialogs', 'confirm', message, title, buttonLabels),
  showPrompt: (...dialog) => callNative('Dialogs', 'prompt', ...dialog),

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
