import { Expression, type ExpressionType, isProperType } from './expression.ts';
import type { ExpressionContext } from './expression-context.ts';
import { ExpressionError, readNumber, type Value } from './values.ts';

/** Defines one function of the language. The tables in `functions/` contain one row for each. */
export type FunctionDefinition = {
  /** The type of the result. */
  type: ExpressionType;
  /** The types of the arguments: one for all, or one for each position. The default is the type of the result. */
  takes?: ExpressionType | ExpressionType[];
  /** The number of arguments. The default is one for each type in the list, or any number. */
  count?: number;
  aliases?: string[];
} & (
  | { compute: (values: Value[], context: ExpressionContext) => Value }
  /** For functions that don't evaluate all arguments, or need the expressions themselves. */
  | { decide: (args: Expression[]) => Value }
);

export type FunctionTable = Record<string, FunctionDefinition>;

/** A function with its arguments. */
export class FunctionCall extends Expression {
  readonly type: ExpressionType;
  readonly #definition: FunctionDefinition;
  readonly #args: Expression[];
  readonly #context: ExpressionContext;

  /** Error messages start with the name if the arguments don't fit the function. */
  constructor(name: string, definition: FunctionDefinition, args: Expression[], context: ExpressionContext) {
    super();
    const problem = findProblem(definition, args);
    if (problem) throw new ExpressionError(`${name}: ${problem}`);
    this.type = definition.type;
    this.#definition = definition;
    this.#args = args;
    this.#context = context;
  }

  override evaluate(): Value {
    const definition = this.#definition;
    if ('decide' in definition) return definition.decide(this.#args);
    const { takes = definition.type } = definition;
    const values = this.#args.map((argument, index) =>
      this.#convert(argument, Array.isArray(takes) ? takes[index] : takes),
    );
    return definition.compute(values, this.#context);
  }

  /** Converts the value to the type that the function expects. */
  #convert(argument: Expression, type: ExpressionType | undefined): Value {
    const value = argument.evaluate();
    if (argument.type === type) return value;
    if (type === 'number') return readNumber(value);
    return type === 'string' ? this.#context.toText(value) : value;
  }
}

function findProblem(definition: FunctionDefinition, args: Expression[]): string | undefined {
  const { type, takes = type, count = Array.isArray(takes) ? takes.length : -1 } = definition;
  if (count === 1 && args.length !== 1) return 'Requires exactly 1 parameter';
  if (count !== -1 && args.length !== count) return `Requires exactly ${count} parameter(s)`;
  if (typeof takes === 'string') {
    if (args.every((argument) => isProperType(argument, takes))) return undefined;
    return args.length === 1
      ? `Parameter must be of type '${takes}'`
      : `All parameters must be of type '${takes}'`;
  }
  const index = takes.findIndex((wanted, place) => !isProperType(args[place], wanted));
  if (index < 0) return undefined;
  return args.length === 1 && index === 0
    ? `Parameter must be of type '${takes[0]}'`
    : `The parameter at index ${index} must be of type ${takes[index]}`;
}
