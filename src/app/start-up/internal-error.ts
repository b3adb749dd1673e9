import { app } from '../../framework/app';
import { logError } from '../logger';

/** Tells the user about an error that doesn't stop the app. */
export function reportInternalError(error: unknown): void {
  logError('Failed to init the app: ', error);
  const title = app.lang.get('ERR_GENERIC_TITLE');
  app.dialogs.showAlert(app.lang.get('ERR_INTERNAL_ERR_MSG'), { title });
}
