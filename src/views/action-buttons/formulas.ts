import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

/** Asks one of the endpoints for buttons. */
export async function askForButtons(name: string, data: object): Promise<Record<string, unknown>> {
  return membersOf(await app.api.callAsync('create', app.api.buildURL('actionButton', name), data));
}

/** Has the server work out formulas for a record. With the values of a new record they can speak of these too. */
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

/** Whether a formula, or a setting of a button, says yes. The server can write the answer as a text. */
export function isTrue(value: unknown): boolean {
  return !['', '0', 'false'].includes(String(value ?? ''));
}
