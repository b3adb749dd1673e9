import { app } from '../../framework/app';

/** Asks the user whether to give up what they have entered. Resolves with false if they keep it. */
export function askToDiscard(signal?: AbortSignal): Promise<boolean> {
  return app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_UNSAVED_TEXT'), {
    title: app.lang.get('LBL_MOBILE_UNSAVED_TITLE'),
    buttonLabels: [app.lang.get('LBL_MOBILE_KEEP_EDITING'), app.lang.get('LBL_MOBILE_DISCARD')],
    isDestructive: true,
    signal,
  });
}
