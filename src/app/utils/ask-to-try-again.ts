import { app } from '../../framework/app';

/** Says why something has failed, and asks the user whether to try it again. */
export function askToTryAgain(reason: string): Promise<boolean> {
  return app.dialogs.showConfirm(reason, {
    title: app.lang.get('ERR_GENERIC_TITLE'),
    buttonLabels: [app.lang.get('LBL_CANCEL_BUTTON_LABEL'), app.lang.get('LBL_TRY_AGAIN')],
    safeButton: 2,
  });
}
