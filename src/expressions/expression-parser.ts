import { type Expression, type ExpressionType, ValueExpression } from './expression.ts';
import { ExpressionContext } from './expression-context.ts';
import { writeOutRanges } from './field-ranges.ts';
import { FunctionCall } from './function-call.ts';
import { FunctionMap } from './function-map.ts';
import { toConstant } from './literals.ts';
import { getRelatedFields, type RelatedFieldRequest } from './related-fields.ts';
import { splitArguments } from './split-arguments.ts';
import type { Token } from './tokens.ts';
import { ExpressionError } from './values.ts';

/** The maximum nesting depth. No real formula nests its functions this deep. */
const DEEPEST_CALL = 100;

const FIELD = /^\$(\w+)$/;
const RELATED_FIELD = /^\$(\w+)\.(\w+)$/;
const CALL = /^([\w-]+)\((.*)\)$/s;

/** Parses the server's formulas: `ifElse(equal($status, "Closed"), 0, multiply($quantity, $price))`. */
export class ExpressionParser {
  /** Returns the names after each "$", in order. For a related field, this is the link. */
  getFieldsFromExpression(text: string): string[] {
    return Array.from(text.matchAll(/\$(\w+)/g), ([, name = '']) => name);
  }

  /** Parses the expression and binds it to its context. Call `evaluate` on the result to get the value. */
  evaluate(text: unknown, context?: ExpressionContext): Expression {
    return this.#read(demandText(text), context, 0);
  }

  /** Splits the text into tokens without looking up functions or fields. */
  tokenize(text: string, depth = 0): Token {
    const constant = toConstant(text);
    if (constant) return { type: 'constant', returnType: constant.type, value: constant.evaluate() };
    const [, name, relate] = FIELD.exec(text) ?? RELATED_FIELD.exec(text) ?? [];
    if (name) return { type: 'variable', name, ...(relate && { relate }) };
    const open = text.indexOf('(');
    if (open < 1) throw new ExpressionError(`${text}: Syntax Error, no open parentheses found`);
    if (!text.endsWith(')')) throw new ExpressionError(`${text}: Syntax Error, no close parentheses found`);
    checkDepth(depth);
    const call: Token = { type: 'function', name: text.slice(0, open).trim(), args: [] };
    for (const piece of splitArguments(call.name, text.slice(open + 1, -1), false)) {
      const argument = piece.text.trim();
      if (argument) call.args.push(this.tokenize(argument, depth + 1));
      else if (!piece.isLast) throw new ExpressionError("Syntax Error: Unexpected ','");
    }
    return call;
  }

  /** Returns the related values that the app has to request from the server before it can evaluate the formula. */
  getRelatedFieldsFromFormula(text: string, target?: string): RelatedFieldRequest[] {
    const found: RelatedFieldRequest[] = [];
    try {
      for (const request of getRelatedFields(this.tokenize(tidy(text)), target)) found.push(request);
    } catch {
      // An invalid formula needs no more values. Evaluating it reports the error.
    }
    return found;
  }

  #read(source: string, context: ExpressionContext | undefined, depth: number): Expression {
    const text = tidy(source);
    const constant = toConstant(text);
    if (constant) return constant;
    const [, name, relate] = FIELD.exec(text) ?? RELATED_FIELD.exec(text) ?? [];
    if (name) {
      if (!context) throw new ExpressionError(`Syntax Error: variable ${text} without context`);
      return relate ? context.getRelatedValue(name, relate) : context.getValue(name);
    }
    const [, call, list] = CALL.exec(text) ?? [];
    if (!call || list === undefined) {
      throw new ExpressionError(`Syntax Error (Expression Format Incorrect '${text}' )`);
    }
    const entry = FunctionMap.get(call);
    if (!entry) throw new ExpressionError(`${call}: No such function defined`);
    checkDepth(depth);
    const pieces = list ? splitArguments(call, list, true) : [];
    const args = Array.from(pieces, (piece) => this.#read(piece.text, context, depth + 1));
    return new FunctionCall(entry.name, entry.definition, args, context ?? new ExpressionContext());
  }

  // For extensions

  /** Checks whether the text looks like an expression. Throws if it doesn't. */
  validate(text: unknown): true {
    const expression = demandText(text);
    if (toConstant(expression) || CALL.test(expression)) return true;
    throw new ExpressionError(`Syntax Error (Expression Format Incorrect '${expression}' )`);
  }

  toConstant(text: string): ValueExpression | undefined {
    return toConstant(text);
  }

  getType(expression: unknown): ExpressionType | false {
    return expression instanceof ValueExpression || expression instanceof FunctionCall
      ? expression.type
      : false;
  }

  /** The server's formulas don't contain ranges of fields. */
  _performRangeReplace(text: string, context: ExpressionContext): string {
    return writeOutRanges(text, context);
  }
}

/** Long formulas are written on several lines. */
function tidy(source: string): string {
  return source.replaceAll('\n', '').trim();
}

function demandText(text: unknown): string {
  if (typeof text === 'string') return text;
  throw new ExpressionError('ExpressionParser requires a string expression.');
}

function checkDepth(depth: number): void {
  if (depth < DEEPEST_CALL) return;
  throw new ExpressionError(`Syntax Error (Functions nested more than ${DEEPEST_CALL} deep)`);
}
