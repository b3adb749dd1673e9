import { mapValues } from 'lodash-es';
import { RecordFormulas } from '../../app/field-rules/record-formulas';
import { isOnline } from '../../app/utils/connection';
import { ExpressionParser } from '../../expressions/index';
import { isTruthy } from '../../expressions/values';
import type { ActionButton } from '../../fields/actionbutton/action-button';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

const parser = new ExpressionParser();

/** Sends a request to one of the endpoints for buttons. */
export async function askForButtons(name: string, data: object): Promise<Record<string, unknown>> {
  return membersOf(await app.api.callAsync('create', app.api.buildURL('actionButton', name), data));
}

/**
 * Lets the server evaluate formulas for a record. Formulas can also refer to the values of a new record if they are
 * passed.
 */
export async function evaluateFormulas(
  { module, id }: Pick<TarvoBean, 'module' | 'id'>,
  formulas: Record<string, string>,
  beanData?: Attributes,
): Promise<Map<string, unknown>> {
  const answer = await askForButtons('evaluateExpression', {
    targetFields: mapValues(formulas, (formula, fieldName) => ({ fieldName, formula, isCalculated: true })),
    targetModule: module,
    targetRecordId: id,
    ...(beanData && { beanData }),
  });
  return new Map(Object.entries(answer));
}

/** Whether a button's formula is true for what the phone knows. Only the server decides whether the button is shown. */
export function isExpected({ formula }: Pick<ActionButton, 'formula'>, record: TarvoBean): boolean {
  if (formula === undefined) return true;
  if (!isOnline()) return false;
  try {
    const values = new RecordFormulas(record, '', { questions: [], canAsk: false, purpose: 'decision' });
    return isTruthy(parser.evaluate(formula, values).evaluate());
  } catch {
    return false;
  }
}

/** True if a formula or a button's setting is true. The server may send the value as text. */
export function isTrue(value: unknown): boolean {
  return !['', '0', 'false'].includes(String(value ?? ''));
}
