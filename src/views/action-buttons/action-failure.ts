import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';

/** Why a step of a button could not be done, in words for the user. */
export class ActionFailure extends Error {
  readonly title?: string;

  constructor(message: string, title?: string) {
    super(message);
    this.title = title;
  }
}

/** Ends a step that the user has no right to. */
export function demandAccess(isAllowed: boolean): void {
  if (isAllowed) return;
  const title = app.lang.get('ERR_NO_VIEW_ACCESS_TITLE');
  throw new ActionFailure(app.lang.get('ERR_NO_VIEW_ACCESS_ACTION'), title);
}

/** The label of what has failed takes the reason; without one the reason stands alone. */
export function fail(reason: string, label?: string): never {
  throw new ActionFailure(label ? app.lang.get(label, undefined, { reason }) : reason);
}

/** Runs what only the server can work out. */
export async function askServer<Answer>(request: () => Promise<Answer>, label?: string): Promise<Answer> {
  if (!isOnline()) fail(app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'), label);
  try {
    return await request();
  } catch (error) {
    logError(error);
    return fail(app.lang.get('LBL_ACTION_FIELD_CALC_ERROR'), label);
  }
}
