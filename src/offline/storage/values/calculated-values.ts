import { difference, intersection, isNil, map, omitBy, pick, union } from 'lodash-es';
import {
  type FormulaQuestions,
  RecordFormulas,
  ValueUnknown,
} from '../../../app/field-rules/record-formulas';
import { toStoredValue } from '../../../app/field-rules/stored-value';
import { ExpressionError, ExpressionParser, type Rollup, type Value } from '../../../expressions/index';
import { app } from '../../../framework/app';
import { isCalculatedByServer } from '../../../framework/metadata/calculated-by-server';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { isSameCurrency } from '../../../framework/records/amounts';
import { isSetByServer } from '../../../framework/records/known-values';
import { listClosedAmounts, readPopulateList } from '../../../framework/records/populate-list';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { SqlRow, SqlValue } from '../../../plugins/platform-calls';
import type { ModuleTable } from '../../sql/module-table';
import { convertColumns, listAmounts } from './amounts';

const parser = new ExpressionParser();

const HALF_A_CENT = 0.005;

/** Whether a value is the result of a field's formula. Servers convert amounts in other steps, and round each of them. */
export function isResult({ type }: FieldDefinition, value: unknown, result?: SqlValue): boolean {
  if (value === result) return true;
  const areAmounts = type === 'currency' && typeof value === 'number' && typeof result === 'number';
  return areAmounts && Math.abs(value - result) < HALF_A_CENT;
}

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
    const hasResult = isOwn && isResult(field, after[name], calculate(table, field, record));
    // Other formulas can read the result.
    if (hasResult) affected.add(name);
    return hasResult;
  });
}

/** The fields whose formulas read one of these, directly or through others. Leaves out formulas that read other records. */
export function listDependent(table: ModuleTable, changed: string[]): FieldDefinition[] {
  const affected = new Set(changed);
  return table.fields.filter(({ name, calculated, formula = '' }) => {
    const isDue = calculated && listSources(formula).some((each) => affected.has(each));
    if (!isDue || parser.getRelatedFieldsFromFormula(formula).length) return false;
    affected.add(name);
    return true;
  });
}

/**
 * The results that a change of a record comes without, because the user may not see what they depend on, such as a price, or
 * because that is such a result itself. Only the server can calculate them again. `settled` are the fields that have their new
 * value, `changed` also those that follow from them.
 */
function listUnknownResults(
  table: ModuleTable,
  { settled, changed }: { settled: string[]; changed: string[] },
  after: SqlRow,
): string[] {
  const unknown: string[] = [];
  for (const field of table.fields) {
    const { name, calculated, formula = '' } = field;
    if (!calculated || settled.includes(name) || isNil(after[name])) continue;
    const isDue = intersection(listSources(formula), [...changed, ...unknown]).length > 0;
    if (!isDue || parser.getRelatedFieldsFromFormula(formula).length) continue;
    const record = toBean(table, withoutValues(after, unknown));
    if (tryToCalculate(table, field, record) instanceof ValueUnknown) unknown.push(name);
  }
  return unknown;
}

/** A row that lacks these values, which aren't empty. */
export function withoutValues(row: SqlRow, names: string[]): SqlRow {
  if (!names.length) return row;
  return { ...row, ...Object.fromEntries(names.map((name) => [name, null])), _is_whole: 0 };
}

/** The fields that a formula reads. */
export function listSources(formula = ''): string[] {
  return parser.getFieldsFromExpression(formula);
}

/** The fields of other records that a formula reads. */
export function listRelatedSources(formula = ''): string[] {
  return parser.getRelatedFieldsFromFormula(formula).map(({ relate }) => String(relate));
}

/** Whether a total grows by what each further record adds, as a sum or a count does. */
export function addsUp({ formula = '' }: FieldDefinition): boolean {
  return parser.getRelatedFieldsFromFormula(formula).every(({ type }) => /^count|Sum$/.test(type));
}

/** Calculates the fields again, each with the results of those before it. Without a result, a field keeps its value. */
export function calculateAgain(table: ModuleTable, fields: FieldDefinition[], row: SqlRow): SqlRow {
  const next = { ...row };
  for (const field of fields) {
    next[field.name] = calculate(table, field, toBean(table, next)) ?? next[field.name] ?? null;
  }
  return next;
}

interface RowChange {
  /** The fields that the app has set, also to their former number in a new currency. */
  given: string[];
  /** Those that are different now. */
  changed: string[];
  before: SqlRow;
  after: SqlRow;
}

/**
 * What follows from a change of a record, although the app has left it to the server, which may not answer: amounts in the new
 * currency, the results of formulas, and null for those that only the server can calculate.
 */
export function listConsequences(table: ModuleTable, { given, changed, before, after }: RowChange): SqlRow {
  const amounts = isSameCurrency(before, after) ? [] : listAmounts(table, before);
  const totals = amounts.filter(
    (name) => table.field(name)?.calculated && !given.includes(name) && before[name],
  );
  const settled = [...changed, ...totals];
  const record = toBean(table, before);
  const results = listResults(table, settled, before).filter(
    ({ name }) => isSetByServer(record, name) && !changed.includes(name),
  );
  const taken = listTakenAmounts(table, changed, after);
  const next = calculateAgain(table, results, {
    ...withoutValues(after, taken),
    ...convertColumns(table, totals, before, after),
  });
  const isNew = (name: string) => next[name] !== before[name];
  const news = {
    ...pick(next, union(totals, map(results, 'name'), taken).filter(isNew)),
    ...listRate(table, before, after),
  };
  const unknown = listUnknownResults(table, { settled, changed: [...changed, ...Object.keys(news)] }, next);
  return { ...news, ...Object.fromEntries(unknown.map((name) => [name, null])) };
}

/** What the server takes from a newly chosen record, such as the price of a product, is unknown. */
function listTakenAmounts(table: ModuleTable, changed: string[], after: SqlRow): string[] {
  const chosen = table.fields.filter(({ id_name = '' }) => changed.includes(id_name) && after[id_name]);
  const record = toBean(table, after);
  const names = chosen.flatMap(({ populate_list }) =>
    listClosedAmounts(record, readPopulateList(populate_list)),
  );
  return difference(names, changed);
}

/** With another currency, a record gets the present rate. */
function listRate(table: ModuleTable, before: SqlRow, after: SqlRow): SqlRow {
  if (!table.hasColumn('base_rate') || isSameCurrency(before, after)) return {};
  const currency = String(after.currency_id || app.currency.getBaseCurrencyId());
  return {
    base_rate: table.toColumn('base_rate', app.metadata.getCurrency(currency)?.conversion_rate) ?? null,
  };
}

/** The results of formulas that the app has left to the server when it created a record, such as the total of a line item. */
export function listFirstResults(table: ModuleTable, given: string[], row: SqlRow): SqlRow {
  const fields = table.fields.filter(
    (field) =>
      isCalculatedByServer(field) &&
      !given.includes(field.name) &&
      !parser.getRelatedFieldsFromFormula(field.formula ?? '').length,
  );
  return omitBy(pick(calculateAgain(table, fields, row), map(fields, 'name')), isNil);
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
  const options: FormulaQuestions = { questions: [], canAsk: false, purpose: 'calculation' };
  const formulas = new StoredFormulas(record, field.name, options);
  try {
    const result = parser.evaluate(field.formula, formulas).evaluate();
    return table.toColumn(field.name, toStoredValue(result, field, formulas));
  } catch (error) {
    if (error instanceof ExpressionError || error instanceof ValueUnknown) return error;
    throw error;
  }
}
