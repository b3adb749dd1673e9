/*
 * Confirms the user's password with the server before it is handed to the caller. Each round
 * prompts for the password and verifies it. A wrong one leads to the next prompt, while a
 * cancelled prompt or a failed request ends the loop without a result. The busy overlay goes up
 * before the prompt and is hidden either on cancelling or after the check.
 */
import { getBiometry } from '../../app/device/biometry';
import { awaitAnswer } from '../../framework/api/await-answer';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

const BUSY_KEY = 'wait_to_verify_password';
/** Dialog style that hides the typed text. */
const PASSWORD_STYLE = 3;
/**
 * The dialog counts its buttons from 1, in the order of buttonLabels.
 */
const ENABLE_BUTTON = 2;

/**
 * Asks for the password until it is correct. Returns nothing if the user cancels. Too many wrong attempts sign the user
 * out.
 */
export async function confirmPassword(): Promise<string | undefined> {
  // With a maximum of 3, the attempts are 0, 1 and 2. Only the first prompt comes without the
  // error text.
  for (let attempt = 0; attempt < app.config.localSecurity.maxAllowedPasswordAttempt; attempt++) {
    const password = await askPassword(attempt > 0);
    const isValid = password !== undefined && (await verify(password));
    if (isValid) return password;
    // Only false, a wrong password, may go on to another attempt. A failed request doesn't use up
    // the attempts.
    if (isValid === undefined || password === undefined) return undefined;
  }
  await app.loginManager.logout({ clear: true, isForced: true });
  return undefined;
}

function askPassword(wasWrong: boolean): Promise<string | undefined> {
  const title = app.lang.get('LBL_TOUCH_ID_ENTER_PASSWORD_TITLE', undefined, getBiometry());
  const message = wasWrong ? `${app.lang.get('ERR_MOBILE_INVALID_PASSWORD')}\n\n${title}` : title;
  app.overlayManager.show(BUSY_KEY);
  return new Promise((resolve) => {
    app.dialogs.showPrompt(message, {
      title: '',
      buttonLabels: [app.lang.get('LBL_CANCEL_BUTTON_LABEL'), app.lang.get('LBL_ENABLE')],
      defaultText: app.lang.get('LBL_LOGIN_PASSWORD'),
      inputStyle: PASSWORD_STYLE,
      callback({ buttonIndex, input1 = '' }) {
        // After the enable button the overlay stays, because verify still needs it and hides it
        // itself.
        if (buttonIndex !== ENABLE_BUTTON) app.overlayManager.hide(BUSY_KEY);
        // An empty input is still verified; only undefined means cancelled.
        resolve(buttonIndex === ENABLE_BUTTON ? input1 : undefined);
      },
    });
  });
}

/** Returns whether the server accepts the password, or nothing if the server can't be reached. */
async function verify(password: string): Promise<boolean | undefined> {
  app.alert.show(BUSY_KEY, {
    level: 'info',
    messages: app.lang.get('LBL_MOBILE_WAIT'),
    autoClose: false,
    closeable: false,
  });
  app.alert.dismissAll('error');
  const isValid = await checkPassword(password);
  app.alert.dismiss(BUSY_KEY);
  app.overlayManager.hide(BUSY_KEY);
  if (isValid === false) {
    const messages = app.lang.get('ERR_MOBILE_INVALID_PASSWORD');
    app.alert.show('auth_error', { level: 'error', messages, autoClose: true });
  }
  return isValid;
}

function checkPassword(password: string): Promise<boolean | undefined> {
  return awaitAnswer((callbacks) => app.api.verifyPassword(password, callbacks)).then(
    (answer) => Boolean(membersOf(answer).valid),
    (error: HttpError) => {
      // Handling the error here turns a rejected request into undefined, so verify still removes
      // the alert and the overlay.
      app.error.handleHttpError(error, undefined, { forceAlert: true });
      return undefined;
    },
  );
}
