import { isNil, map, mapValues, pick, pickBy } from 'lodash-es';
import { RecordFormulas, ValueUnknown } from '../../../app/field-rules/record-formulas';
import { toStoredValue } from '../../../app/field-rules/stored-value';
import { ExpressionError, ExpressionParser, type Rollup, type Value } from '../../../expressions/index';
import { app } from '../../../framework/app';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { SqlRow, SqlValue } from '../../../plugins/platform-calls';
import type { FieldChanges } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';

const parser = new ExpressionParser();

/**
 * The fields that a change has set to the result of a formula, such as the total of a line item. Users can enter some of
 * them, too. Leaves out formulas that read other records.
 */
export function listResults(table: ModuleTable, changed: string[], after: SqlRow): FieldDefinition[] {
  const record = toBean(table, after);
  const affected = new Set(changed);
  return table.fields.filter((field) => {
    const { name, calculated, formula = '' } = field;
    const isDue = calculated && parser.getFieldsFromExpression(formula).some((each) => affected.has(each));
    const isOwn = isDue && !parser.getRelatedFieldsFromFormula(formula).length;
    const isResult = isOwn && calculate(table, field, record) === after[name];
    // Other formulas can read the result.
    if (isResult) affected.add(name);
    return isResult;
  });
}

/**
 * The results that a change of a record comes without, because the user may not see what they depend on, such as a price.
 * Only the server can calculate them again.
 */
export function listUnknownResults(table: ModuleTable, changed: string[], after: SqlRow): string[] {
  const record = toBean(table, after);
  const unknown = table.fields.filter((field) => {
    const { name, calculated, formula = '' } = field;
    if (!calculated || changed.includes(name) || isNil(after[name])) return false;
    const isDue = listSources(formula).some((source) => changed.includes(source));
    return (
      isDue &&
      !parser.getRelatedFieldsFromFormula(formula).length &&
      tryToCalculate(table, field, record) instanceof ValueUnknown
    );
  });
  return unknown.map(({ name }) => name);
}

/** The fields that a formula reads. */
export function listSources(formula = ''): string[] {
  return parser.getFieldsFromExpression(formula);
}

/** Calculates the fields again, each with the results of those before it. Without a result, a field keeps its value. */
export function calculateAgain(table: ModuleTable, fields: FieldDefinition[], row: SqlRow): SqlRow {
  const next = { ...row };
  for (const field of fields) {
    next[field.name] = calculate(table, field, toBean(table, next)) ?? next[field.name] ?? null;
  }
  return next;
}

/**
 * Adds the results of formulas to a changed row, and returns them. With a connection, the app leaves them to the server, which
 * may not answer.
 */
export function addResults(
  table: ModuleTable,
  { changes, stored, row }: { changes: FieldChanges; stored: SqlRow; row: SqlRow },
): FieldChanges {
  const results = listResults(table, Object.keys(changes), stored).filter(
    ({ name, enforced }) => enforced && !(name in changes),
  );
  const next = pick(calculateAgain(table, results, row), map(results, 'name'));
  Object.assign(row, next);
  const news = pickBy(next, (value, name) => value !== stored[name]);
  return mapValues(news, (value, name) => ({
    before: table.toValue(name, stored[name] ?? null),
    after: table.toValue(name, value),
    isLeftToServer: true,
  }));
}

/** What the app would ask the server for is unknown here, not empty. */
class StoredFormulas extends RecordFormulas {
  override getRelatedField(link: string, name: string): Value {
    return demandValue(super.getRelatedField(link, name), name);
  }

  override getRollup(rollup: Rollup): Value {
    return demandValue(super.getRollup(rollup), rollup.link);
  }
}

function demandValue(value: Value, name: string): Value {
  if (value === '') throw new ValueUnknown(name);
  return value;
}

function toBean(table: ModuleTable, row: SqlRow): TarvoBean {
  return app.data.createBean(table.name, table.toRecord(row, true));
}

/** The result as it is stored. Returns undefined if the device lacks a value or a function. */
export function calculate(
  table: ModuleTable,
  field: FieldDefinition,
  record: TarvoBean,
): SqlValue | undefined {
  const result = tryToCalculate(table, field, record);
  return result instanceof Error ? undefined : result;
}

/** The result, or what the device lacks for it. */
function tryToCalculate(table: ModuleTable, field: FieldDefinition, record: TarvoBean) {
  const options = { questions: [], canAsk: false, isCalculation: true };
  const formulas = new StoredFormulas(record, field.name, options);
  try {
    const result = parser.evaluate(field.formula, formulas).evaluate();
    return table.toColumn(field.name, toStoredValue(result, field, formulas));
  } catch (error) {
    if (error instanceof ExpressionError || error instanceof ValueUnknown) return error;
    throw error;
  }
}
