import { isNil } from 'lodash-es';
import { getCollectionFieldOf } from '../../app/field-rules/record-formulas';
import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { hasAnswerFor, isLeftOut } from '../../framework/records/known-values';
import { isSameFieldValue } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

const parser = new ExpressionParser();

/**
 * Whether a new record that is made from this one can have the right amounts. The server calculates them from what the
 * app sends: values that the user may see in the original and enter in the new record, and the records that are copied
 * with it. A new record in another module takes the fields that both modules have.
 */
export function canCopyAmounts(record: TarvoBean, module = record.module): boolean {
  const copy = app.data.createBean(module);
  const hasAmounts = record
    .getAmountFields()
    .some(({ name }) => copy.getFieldDefinition(name) && Number(record.get(name)));
  // Without the currency, pounds become euros.
  if (hasAmounts && !canCopyValue(record, 'currency_id', copy)) return false;
  const calculated = copy.fieldsOfType('currency').filter((field) => field.calculated);
  return calculated.every((amount) => canCalculate(record, amount, copy) || canKeep(record, amount, copy));
}

/** Whether the server calculates the same amount for the copy. */
function canCalculate(record: TarvoBean, amount: FieldDefinition, copy: TarvoBean): boolean {
  return getSources(record, amount).every(({ name, type }) => {
    if (type !== 'link') return canCopyValue(record, name, copy);
    const list = getCollectionFieldOf(record, name);
    // A copied opportunity starts without line items.
    if (!list) return true;
    const parts = record.getRecords(list.name)?.models ?? [];
    // The server leaves out records that the user may not see.
    if (!parts.length) return !Number(record.get(amount.name));
    return parts.every((part) => app.acl.hasAccess('create', part.module) && canCopyAmounts(part));
  });
}

/** The server keeps an amount that it gets if it can't calculate one, because the copy has no price. */
function canKeep(record: TarvoBean, amount: FieldDefinition, copy: TarvoBean): boolean {
  const isIncomplete = getSources(record, amount).some(
    ({ name }) => isNil(copy.getDefault(name)) && !canCopyValue(record, name, copy),
  );
  return !amount.enforced && isIncomplete && canCopyValue(record, amount.name, copy);
}

/** The fields that an amount is calculated from, except those that are calculated themselves. */
function getSources(record: TarvoBean, { formula }: FieldDefinition): FieldDefinition[] {
  const sources = parser.getFieldsFromExpression(String(formula));
  return sources
    .flatMap((name) => record.getFieldDefinition(name) ?? [])
    .filter((field) => !field.calculated);
}

/**
 * Whether a field of the new record gets the value that the original has in this or another field. The server fills
 * fields that the user may not enter with their defaults.
 */
export function canCopyValue(record: TarvoBean, name: string, copy: TarvoBean, target = name): boolean {
  const isKnown = !isLeftOut(record, name) && hasAnswerFor(record.attributes, name);
  if (!isKnown || !app.acl.hasAccessToModel('view', record, name)) return false;
  return app.acl.hasAccessToModel('edit', copy, target) || hasInitialValue(record, name, copy, target);
}

/** An empty value counts as the default. One that isn't loaded yet can be any. */
function hasInitialValue(record: TarvoBean, name: string, copy: TarvoBean, target: string): boolean {
  const value = record.get(name);
  const initial = copy.getDefault(target);
  const { type } = copy.getFieldDefinition(target) ?? {};
  return value !== undefined && isSameFieldValue(type, value ?? initial, initial);
}
