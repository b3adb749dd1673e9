import {
  type Expression,
  ExpressionContext,
  ExpressionError,
  ExpressionParser,
  readField,
  toExpression,
  type Value,
} from '../../src/expressions/index.ts';
import { lists } from '../data/index.ts';
import type { SampleField } from '../module-definition.ts';
import { forecastsConfig } from '../modules/forecasts.ts';
import { isEmpty, kindOf } from './field-kinds.ts';
import { readerOf } from './field-readers.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';
import type { Scope } from './scope.ts';

const parser = new ExpressionParser();

/** Gives formulas access to a stored record. */
class RecordContext extends ExpressionContext {
  readonly #scope: Scope;
  readonly #record: StoredRecord;

  constructor(scope: Scope, record: StoredRecord) {
    super();
    this.#scope = scope;
    this.#record = record;
  }

  override getValue(name: string): Expression {
    const { crm, user, module } = this.#scope;
    const type = crm.schema.module(module).fields.get(name)?.type;
    if (type === 'link') return toExpression(name);
    return readField(name, readerOf(crm, user, module, name)?.(this.#record), type);
  }

  override getRelatedField(linkName: string, name: string): Value {
    const { crm, user, module } = this.#scope;
    const link = crm.schema.module(module).links.get(linkName);
    const other = link && crm.records.find(link.relatedModule, this.#record[link.idField ?? '']);
    if (!other) return '';
    const scope = { crm, user, module: other._module };
    return new RecordContext(scope, other).getValue(name).evaluate();
  }

  override getAppListStrings(name: string) {
    const list = Object.hasOwn(lists, name) ? lists[name]?.en_us : undefined;
    return new Map(Object.entries(list ?? {}));
  }

  override getForecastsConfig() {
    return forecastsConfig;
  }
}

/** The result of a formula for a record; undefined if it can't be calculated. */
export function evaluateFor(scope: Scope, record: StoredRecord, formula: string): unknown {
  try {
    return parser.evaluate(formula, new RecordContext(scope, record)).evaluate();
  } catch (error) {
    if (error instanceof ExpressionError) return undefined;
    throw error;
  }
}

/**
 * Calculates the fields that depend on other fields of the record. If users may edit a calculated field, it keeps their
 * value until a field that it depends on changes without it.
 */
export function calculateFields(scope: Scope, record: StoredRecord, given: Values): void {
  const changed = new Set(Object.keys(given));
  for (const [name, field] of scope.crm.schema.module(scope.module).fields) {
    const formula = getOwnFormula(field);
    if (!formula) continue;
    const isDue = parser.getFieldsFromExpression(formula).some((source) => changed.has(source));
    if (!field.enforced && (!isDue || !isEmpty(given[name]))) continue;
    const value = calculate(scope, record, formula, field);
    if (value === undefined) continue;
    record[name] = value;
    changed.add(name);
  }
}

/** Skips formulas that add up other records. They are calculated when one of those records changes. */
function getOwnFormula({ calculated, formula }: SampleField): string | undefined {
  if (!calculated || typeof formula !== 'string') return undefined;
  const isOwn = parser.getRelatedFieldsFromFormula(formula).every(({ type }) => type === 'related');
  return isOwn ? formula : undefined;
}

/** The result in its stored form; undefined if it can't be calculated, for example because a price is missing. */
function calculate(scope: Scope, record: StoredRecord, formula: string, field: SampleField): unknown {
  const result = evaluateFor(scope, record, formula);
  const value = result === undefined ? undefined : kindOf(field).clean(result);
  return ['currency', 'decimal', 'int'].includes(field.type) && !isEmpty(value) ? Number(value) : value;
}
