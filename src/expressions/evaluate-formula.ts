import type { Expression } from './expression.ts';
import { ExpressionContext } from './expression-context.ts';
import { ExpressionParser } from './expression-parser.ts';
import { toExpression } from './field-values.ts';
import type { Value } from './values.ts';

/** Fields by name, as plain values. */
export type FieldValues = Record<string, unknown>;

/** A record that consists of nothing but its values. */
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

/** What a formula makes of the values of a record. It needs no app around it. */
export function evaluateFormula(text: string, values: FieldValues = {}): Value {
  return new ExpressionParser().evaluate(text, new ValuesContext(values)).evaluate();
}
