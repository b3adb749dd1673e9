import { guessFormat } from './dates.ts';
import { isNumeric, type Value } from './values.ts';

/** The type of an expression. A generic one can be anything. "relate" expects the name of a link. */
export type ExpressionType =
  'number' | 'string' | 'date' | 'time' | 'boolean' | 'enum' | 'relate' | 'generic';

/** A part of a parsed expression. */
export abstract class Expression {
  abstract readonly type: ExpressionType;

  abstract evaluate(): Value;
}

/** A fixed value: a literal in the text, or the value of a field. */
export class ValueExpression extends Expression {
  readonly type: ExpressionType;
  readonly #value: Value;

  constructor(type: ExpressionType, value: Value) {
    super();
    this.type = type;
    this.#value = value;
  }

  override evaluate(): Value {
    return this.#value;
  }
}

/** Whether a value fits a type. */
const FITS: Record<ExpressionType, (value: Value) => boolean> = {
  string: (value) => typeof value === 'string' || typeof value === 'number',
  number: (value) => typeof value === 'number' || isNumeric(value),
  boolean: (value) => ['true', 'false', '1', '0', '', 1, 0].some((accepted) => accepted === value),
  date: isDateText,
  time: (value) => isDateText(value) || (value instanceof Date && value.kind === 'datetime'),
  relate: () => true,
  generic: () => true,
  // Only an expression that was created as a list is one.
  enum: () => false,
};

function isDateText(value: Value): boolean {
  return value === undefined || value === '' || guessFormat(value) !== false;
}

/** Whether an argument fits a type. If its own type doesn't tell, this checks its value. */
export function isProperType(argument: Expression | undefined, type: ExpressionType): boolean {
  if (!argument) return false;
  if (argument.type === type || argument.type === 'generic' || type === 'generic') return true;
  return FITS[type](argument.evaluate());
}
