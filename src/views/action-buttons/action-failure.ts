import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { checkOwnSent, checkSent } from '../../offline/check-sent';
import { explainLack } from '../actions/read-whole';

const parser = new ExpressionParser();

/** Types of fields through which a formula reads other records, such as the customer. */
const OF_OTHERS = ['relate', 'parent', 'link'];

/** Explains to the user why a step of a button failed. */
export class ActionFailure extends Error {
  readonly title?: string;

  constructor(message: string, title?: string) {
    super(message);
    this.title = title;
  }
}

/** Stops a step that couldn't do its work, and of which the user already knows why. */
export function demandDone(isDone: boolean): asserts isDone {
  if (!isDone) throw undefined;
}

/** Stops a step that the user has no permission for. */
export function demandAccess(isAllowed: boolean): void {
  if (isAllowed) return;
  const title = app.lang.get('ERR_NO_VIEW_ACCESS_TITLE');
  throw new ActionFailure(app.lang.get('ERR_NO_VIEW_ACCESS_ACTION'), title);
}

/** Stops a step that needs values of a record which the device lacks. */
export function demandKnown(isKnown: boolean, label: string): void {
  if (!isKnown) fail(explainLack(), label);
}

/** Throws an error with the reason inserted into the given label. Without a label, the message is only the reason. */
export function fail(reason: string, label?: string): never {
  throw new ActionFailure(label ? app.lang.get(label, undefined, { reason }) : reason);
}

/**
 * Runs a request with formulas that only the server can calculate for a record. Reports errors as an `ActionFailure`.
 */
export async function askServer<Answer>(
  record: TarvoBean,
  formulas: string[],
  request: () => Promise<Answer>,
  label?: string,
): Promise<Answer> {
  if (!isOnline()) fail(app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'), label);
  // With its former values, the server could undo what the user has changed. A date such as tomorrow doesn't need any.
  const names = formulas.flatMap((formula) => parser.getFieldsFromExpression(formula));
  const namesOthers = names.some((name) => OF_OTHERS.includes(record.getFieldDefinition(name)?.type ?? ''));
  if (names.length) demandDone(await (namesOthers ? checkSent : checkOwnSent)([record]));
  try {
    return await request();
  } catch (error) {
    logError(error);
    return fail(app.lang.get('LBL_ACTION_FIELD_CALC_ERROR'), label);
  }
}
