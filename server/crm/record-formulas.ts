import {
  type Expression,
  ExpressionContext,
  ExpressionError,
  ExpressionParser,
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

/** A stored record as formulas see it. */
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
    return toExpression(readerOf(crm, user, module, name)?.(this.#record), type);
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

/** What a formula says about a record; nothing when it can't be worked out. */
export function evaluateFor(scope: Scope, record: StoredRecord, formula: string): unknown {
  try {
    return parser.evaluate(formula, new RecordContext(scope, record)).evaluate();
  } catch (error) {
    if (error instanceof ExpressionError) return undefined;
    throw error;
  }
}

/**
 * Works out the fields that follow from others of the record. What people may change themselves stays as they gave
 * it, until something that it follows from is changed without it.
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

/** Formulas that add up other records are seen to when one of these changes. */
function getOwnFormula({ calculated, formula }: SampleField): string | undefined {
  if (!calculated || typeof formula !== 'string') return undefined;
  const isOwn = parser.getRelatedFieldsFromFormula(formula).every(({ type }) => type === 'related');
  return isOwn ? formula : undefined;
}

/** The value as it is stored; nothing when it can't be worked out, because a price is still missing for example. */
function calculate(scope: Scope, record: StoredRecord, formula: string, field: SampleField): unknown {
  const result = evaluateFor(scope, record, formula);
  const value = result === undefined ? undefined : kindOf(field).clean(result);
  return ['currency', 'decimal', 'int'].includes(field.type) && !isEmpty(value) ? Number(value) : value;
}
