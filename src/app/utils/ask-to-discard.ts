import { app } from '../../framework/app';

/** Asks the user whether to give up what they have entered, or the rest of it. Resolves with false if they keep it. */
export function askToDiscard(signal?: AbortSignal, isHalfSaved = false): Promise<boolean> {
  const text = isHalfSaved ? 'LBL_MOBILE_HALF_SAVED_TEXT' : 'LBL_MOBILE_UNSAVED_TEXT';
  return app.dialogs.showConfirm(app.lang.get(text), {
    title: app.lang.get('LBL_MOBILE_UNSAVED_TITLE'),
    buttonLabels: [app.lang.get('LBL_MOBILE_KEEP_EDITING'), app.lang.get('LBL_MOBILE_DISCARD')],
    isDestructive: true,
    signal,
  });
}
