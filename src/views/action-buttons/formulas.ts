import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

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

/** True if a formula or a button's setting is true. The server may send the value as text. */
export function isTrue(value: unknown): boolean {
  return !['', '0', 'false'].includes(String(value ?? ''));
}
