/*
 * Computes truth values, which are the texts 'true' and 'false', and chooses between values.
 * `and`, `or` and `ifElse` receive unevaluated expressions and evaluate just what they need. The
 * validators at the end wrap a pattern or a predicate with `test` or `check`, which give them the
 * same signature: one text in, a truth value out.
 */
import { parseDate } from '../dates.ts';
import type { FunctionTable } from '../function-call.ts';
import { isEqualLoosely, isTruthy, toBoolean } from '../values.ts';

export const logicFunctions: FunctionTable = {
  and: {
    type: 'boolean',
    // Stops at the first argument that isn't true. Without arguments the result is 'true', as
    // `every` accepts an empty list.
    decide: (args) => toBoolean(args.every((argument) => isEqualLoosely(argument.evaluate(), 'true'))),
  },
  or: {
    type: 'boolean',
    decide: (args) => toBoolean(args.some((argument) => isEqualLoosely(argument.evaluate(), 'true'))),
  },
  not: { type: 'boolean', count: 1, compute: ([value]) => toBoolean(isEqualLoosely(value, 'false')) },
  equal: {
    type: 'boolean',
    takes: ['generic', 'generic'],
    // Needs the expressions because their types matter, not just their values. If one of them is a
    // boolean, equal truthiness is enough.
    decide: (args) => {
      const [a, b] = args.map((argument) => argument.evaluate());
      const isAboutTruth = args.some(({ type }) => type === 'boolean');
      return toBoolean(isEqualLoosely(a, b) || (isAboutTruth && isTruthy(a) === isTruthy(b)));
    },
  },
  greaterThan: {
    type: 'boolean',
    takes: ['number', 'number'],
    compute: ([a, b]) => toBoolean(Number(a) > Number(b)),
  },
  isWithinRange: {
    type: 'boolean',
    takes: ['number', 'number', 'number'],
    compute: ([value, least, most]) =>
      toBoolean(Number(value) >= Number(least) && Number(value) <= Number(most)),
  },
  ifElse: {
    aliases: ['cond'],
    type: 'generic',
    takes: ['boolean', 'generic', 'generic'],
    decide: ([condition, whenTrue, whenFalse]) =>
      (isTruthy(condition?.evaluate()) ? whenTrue : whenFalse)?.evaluate(),
  },
  doBothExist: {
    type: 'boolean',
    takes: ['string', 'string'],
    compute: (texts) => toBoolean(texts.every((text) => text !== '')),
  },

  // These functions validate a text. Most of them accept an empty one.
  isAlpha: test(/^[a-z]+$/i),
  isAlphaNumeric: test(/^[a-z0-9]+$/i),
  isValidPhone: test(/^(\+?[\d\-()\s]+)?$/),
  isValidDBName: test(/^([a-z]\w+)?$/i),
  isNumeric: check((text) => text.trim() !== '' && Number.isFinite(Number(text))),
  isValidEmail: check((text) => !text.endsWith('.') && text.split(/[,;]/).every(isAddress)),
  isValidTime: check(isTimeOfDay),
  isValidDate: check((text) => text !== '' && parseDate(text, 'Y-m-d') !== false),
  // This function was made for groups of inputs on a page, which the app doesn't have.
  isRequiredCollection: check(() => false),
};

function check(isValid: (text: string) => boolean): FunctionTable[string] {
  return { type: 'boolean', takes: ['string'], compute: ([text]) => toBoolean(isValid(String(text))) };
}

function test(pattern: RegExp): FunctionTable[string] {
  // The pattern is shared by all calls, so it must not have the `g` flag: `test` would then start
  // at the end of the last match.
  return check((text) => pattern.test(text));
}

function isAddress(text: string): boolean {
  const atom = '[^<>()[\\].,;:"@\\s]+';
  const address = new RegExp(`^(${atom}(\\.${atom})*|".+")@\\S+$`);
  return text.trim() === '' || address.test(text.trim());
}

function isTimeOfDay(text: string): boolean {
  // If the text doesn't match, the defaults 24 and 60 are out of range and make it fail.
  const [, hour = 24, minute = 60, half] = /^(\d{1,2}):(\d\d)\s*(am|pm)?$/i.exec(text) ?? [];
  const isHour = half ? Number(hour) >= 1 && Number(hour) <= 12 : Number(hour) <= 23;
  return text === '' || (isHour && Number(minute) <= 59);
}
