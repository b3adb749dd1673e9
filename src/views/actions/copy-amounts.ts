import { isNil } from 'lodash-es';
import { getCollectionFieldOf } from '../../app/field-rules/record-formulas';
import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { isLeftOut } from '../../framework/records/is-left-out';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues } from '../../ui/coming-values';

const parser = new ExpressionParser();

/**
 * Whether a copy of the record can have the right amounts. The server calculates them from what the app sends: values
 * that the user may see in the original and enter in the copy, and the records that are copied with it. A copy in another
 * module only has the amounts that both modules know.
 */
export function canCopyAmounts(record: TarvoBean, module = record.module): boolean {
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  const amounts = record
    .fieldsOfType('currency')
    .filter(({ name, calculated }) => calculated && fields[name]?.calculated);
  return amounts.every((amount) => canCopyAmount(record, amount, module));
}

function canCopyAmount(
  record: TarvoBean,
  { name, formula, enforced }: FieldDefinition,
  module: string,
): boolean {
  if (!enforced && canCopyValue(record, name, module)) return true;
  const amount = record.get(name);
  const isNothing = !isNil(amount) && !Number(amount);
  return parser.getFieldsFromExpression(String(formula)).every((source) => {
    const { type, calculated } = record.getFieldDefinition(source) ?? {};
    if (type !== 'link') return isNothing || calculated || canCopyValue(record, source, module);
    const list = getCollectionFieldOf(record, source);
    // A copied opportunity starts without line items.
    if (!list) return true;
    const parts = record.getRecords(list.name)?.models ?? [];
    // The server leaves out records that the user may not see.
    if (!parts.length) return !Number(amount) && !isMissing(record, name);
    return parts.every((part) => app.acl.hasAccess('create', part.module) && canCopyAmounts(part));
  });
}

function canCopyValue(record: TarvoBean, name: string, module: string): boolean {
  const canEnter = app.acl.hasAccess('create', module, { field: name });
  const isKnown = !isLeftOut(record, name) && !isMissing(record, name);
  return canEnter && isKnown && app.acl.hasAccessToModel('view', record, name);
}

/** The device has the record only in part, and can't get the rest. */
function isMissing(record: TarvoBean, name: string): boolean {
  return isNil(record.get(name)) && ComingValues.of(record).lack === 'missing';
}
