/*
 * Does the arithmetic of the language. `add`, `subtract`, `multiply` and `divide` return texts
 * with six decimals, while functions such as `floor` and `pow` return plain numbers. Both count as
 * type 'number', so a text result reaches the next function unconverted, and code that compares
 * values or calls `Math` must apply `Number` first.
 */
import { calculate } from '../../framework/utils/decimals.ts';
import type { FunctionTable } from '../function-call.ts';
import { ExpressionError, isEqualLoosely, readNumber, type Value } from '../values.ts';

/** Sums, products and similar results are texts with six decimals. */
const PRECISION = 6;
const add = (a: Value, b: Value) => calculate('add', a, b, PRECISION, true);
const subtract = (a: Value, b: Value) => calculate('sub', a, b, PRECISION, true);
const multiply = (a: Value, b: Value) => calculate('mul', a, b, PRECISION, true);
const divide = (a: Value, b: Value) => calculate('div', a, b, PRECISION, true);

export const numberFunctions: FunctionTable = {
  add: { aliases: ['currencyAdd'], type: 'number', compute: sum },
  subtract: {
    aliases: ['currencySubtract', 'sub'],
    type: 'number',
    compute: ([first, ...others]) => {
      if (first === undefined) throw new ExpressionError('subtract: There is nothing to subtract from');
      // A single argument comes back unchanged: `subtract(10)` yields 10, not '10.000000'.
      return others.reduce(subtract, first);
    },
  },
  multiply: {
    aliases: ['currencyMultiply', 'mul'],
    type: 'number',
    compute: (values) => values.reduce(multiply, '1'),
  },
  divide: {
    aliases: ['currencyDivide', 'div'],
    type: 'number',
    count: 2,
    compute: ([a, b]) => {
      // The divisor can be a number or a text with decimals, so the comparison is loose.
      if (isEqualLoosely(b, 0)) throw new ExpressionError('Division by 0 error');
      return divide(a, b);
    },
  },
  round: { type: 'number', count: 2, compute: ([value, places]) => round(value, Number(places)) },
  negate: { type: 'number', count: 1, compute: ([value]) => multiply('-1', value) },
  abs: { type: 'number', count: 1, compute: ([value]) => Math.abs(Number(value)) },
  ceil: { aliases: ['ceiling'], type: 'number', count: 1, compute: ([value]) => Math.ceil(Number(value)) },
  floor: { type: 'number', count: 1, compute: ([value]) => Math.floor(Number(value)) },
  pow: { type: 'number', count: 2, compute: ([base, exponent]) => Number(base) ** Number(exponent) },
  log: {
    type: 'number',
    count: 2,
    // Changes the base: log(8, 2) is ln 8 / ln 2, which gives '3.000000'.
    compute: ([value, base]) => divide(Math.log(Number(value)), Math.log(Number(base))),
  },
  ln: { type: 'number', count: 1, compute: ([value]) => Math.log(Number(value)) },
  min: { type: 'number', compute: (values) => choose(values, (a, b) => a < b) },
  max: { type: 'number', compute: (values) => choose(values, (a, b) => a > b) },
  average: {
    aliases: ['avg'],
    type: 'number',
    // Without arguments this divides 0 by 0, for which `divide` returns 0.
    compute: (values) => divide(sum(values), values.length),
  },
  median: { type: 'number', compute: getMedian },
  stddev: { type: 'number', compute: getDeviation },
  number: { type: 'number', takes: ['generic'], compute: ([value]) => readNumber(value) },
};

function sum(values: Value[]): Value {
  return values.reduce(add, 0);
}

function round(value: Value, places: number): Value {
  // Halves go away from zero in decimal digits: 1.005 to two places gives '1.01', and -2.5 to none
  // gives '-3'.
  return calculate('round', value, 0, places, true);
}

/** Returns the best value, or the first one if several are equally good. */
function choose(values: Value[], isBetter: (a: number, b: number) => boolean): Value {
  const [first, ...others] = values;
  // Compares as numbers, since '10.000000' comes before '5.000000' as a text. The winner keeps its
  // form, and an empty list yields `undefined`.
  return others.reduce((best, value) => (isBetter(Number(value), Number(best)) ? value : best), first);
}

function getMedian(values: Value[]): number {
  const sorted = values.map((value) => Number.parseFloat(String(value))).sort((a, b) => a - b);
  const middle = Math.floor(sorted.length / 2);
  // For 2 and 4, `middle` is 1, so `lower` is 2 and `upper` is 4. With no values both are NaN, and
  // so is the median.
  const { [middle]: upper = Number.NaN, [middle - 1]: lower = Number.NaN } = sorted;
  return sorted.length % 2 ? upper : (lower + upper) / 2;
}

/** Returns the standard deviation of the whole population, not of a sample. */
function getDeviation(values: Value[]): number {
  const mean = divide(sum(values), values.length);
  const squares = values.map((value) => Number(subtract(value, mean)) ** 2);
  const total = squares.reduce((result, square) => result + square, 0);
  // For 1, 2, 3, 4 the mean is 2.5, the squares add up to 5, and 0.25 * 5 leaves the root of 1.25.
  return Math.sqrt(Number(multiply(divide(1, values.length), total)));
}
