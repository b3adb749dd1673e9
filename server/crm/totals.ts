import {
  combineValues,
  ExpressionContext,
  ExpressionParser,
  type Rollup,
  toExpression,
} from '../../src/expressions/index.ts';
import type { ModuleDefinition } from '../module-definition.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';

const parser = new ExpressionParser();

/** A record and the records that it adds up, whatever link a formula names for them. */
class TotalsContext extends ExpressionContext {
  readonly #values: Values;
  readonly #sources: StoredRecord[];

  constructor(values: Values, sources: StoredRecord[]) {
    super();
    this.#values = values;
    this.#sources = sources;
  }

  override getValue(name: string) {
    return toExpression(this.#values[name] ?? name, 'decimal');
  }

  override getRollup({ kind, field = '' }: Rollup) {
    return Number(
      combineValues(
        kind,
        this.#sources.map((source) => source[field] ?? 0),
      ),
    );
  }
}

/** Makes the function that works out the calculated fields of a module, in their order: one may follow from another. */
export function totalsOf({ fields }: ModuleDefinition) {
  const formulas = Object.entries(fields).flatMap(([name, { calculated, formula }]) =>
    calculated && formula ? [{ name, formula }] : [],
  );
  return (sources: StoredRecord[], record: StoredRecord): Values => {
    const totals: Values = {};
    for (const { name, formula } of formulas) {
      const context = new TotalsContext({ ...record, ...totals }, sources);
      totals[name] = Number(parser.evaluate(formula, context).evaluate());
    }
    return totals;
  };
}
