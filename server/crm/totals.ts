import {
  combineValues,
  ExpressionContext,
  ExpressionParser,
  type Rollup,
  toExpression,
} from '../../src/expressions/index.ts';
import type { ModuleDefinition } from '../module-definition.ts';
import { convertAmount } from './exchange.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';

type Fields = ModuleDefinition['fields'];

const parser = new ExpressionParser();

/** Gives formulas access to a record and to the records that it adds up, whatever link a formula names. */
class TotalsContext extends ExpressionContext {
  readonly #values: Values;
  readonly #fields: Fields;
  readonly #sources: StoredRecord[];
  readonly #sourceFields: Fields;

  constructor(values: Values, fields: Fields, sources: StoredRecord[], sourceFields: Fields) {
    super();
    this.#values = values;
    this.#fields = fields;
    this.#sources = sources;
    this.#sourceFields = sourceFields;
  }

  /** Users can empty a field. It then counts as 0. */
  override getValue(name: string) {
    const isLink = this.#fields[name]?.type === 'link';
    return toExpression(isLink ? name : this.#values[name] || 0, 'decimal');
  }

  /** The amounts may be in other currencies than the record. */
  override getRollup({ kind, field = '' }: Rollup) {
    const isAmount = this.#sourceFields[field]?.type === 'currency';
    const values = this.#sources.map((source) =>
      isAmount ? convertAmount(source[field], source, this.#values) : source[field] || 0,
    );
    return Number(combineValues(kind, values));
  }
}

/**
 * Returns the function that calculates the fields of a module, in their order, because one may depend on another.
 * `source` is the module whose records they add up.
 */
export function totalsOf({ fields }: ModuleDefinition, source?: ModuleDefinition) {
  const formulas = Object.entries(fields).flatMap(([name, { calculated, formula }]) =>
    calculated && formula ? [{ name, formula }] : [],
  );
  return (sources: StoredRecord[], record: StoredRecord): Values => {
    const totals: Values = {};
    for (const { name, formula } of formulas) {
      const context = new TotalsContext({ ...record, ...totals }, fields, sources, source?.fields ?? {});
      totals[name] = Number(parser.evaluate(formula, context).evaluate());
    }
    return totals;
  };
}
