import type { Expression } from './expression.ts';
import { ExpressionContext } from './expression-context.ts';
import { ExpressionParser } from './expression-parser.ts';
import { toExpression } from './field-values.ts';
import type { Value } from './values.ts';

/** Plain field values by name. */
export type FieldValues = Record<string, unknown>;

/** A record that only consists of these values. */
export class ValuesContext extends ExpressionContext {
  readonly #values: FieldValues;

  constructor(values: FieldValues) {
    super();
    this.#values = values;
  }

  override hasField(name: string): boolean {
    return Object.hasOwn(this.#values, name);
  }

  override getValue(field: string): Expression {
    return toExpression(Object.hasOwn(this.#values, field) ? this.#values[field] : undefined);
  }
}

/** Evaluates a formula with the values of a record. Works without the app. */
export function evaluateFormula(text: string, values: FieldValues = {}): Value {
  return new ExpressionParser().evaluate(text, new ValuesContext(values)).evaluate();
}
