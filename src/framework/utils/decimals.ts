import Big from 'big.js';

/** The value as a decimal, or nothing when it is neither a finite number nor the text of one. */
export function toDecimal(value: unknown): Big | undefined {
  const text = typeof value === 'number' ? String(value) : typeof value === 'string' ? value.trim() : '';
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? new Big(text.replace('+', '')) : undefined;
}

type Operation = (a: Big, b: Big, precision: number) => Big;

const DEFAULT_PRECISION = 6;

const OPERATIONS = {
  add: (a, b) => a.plus(b),
  sub: (a, b) => a.minus(b),
  mul: (a, b, precision) => a.times(b).round(precision),
  div: (a, b, precision) => a.div(b).round(precision),
  round: (a, _b, precision) => a.round(precision),
} satisfies Record<string, Operation>;

/**
 * Computes with decimals, never in binary floating point: 0.1 + 0.2 is 0.3. Numbers and their texts go in, texts
 * come out, rounded half away from zero. With `fixed` they have exactly `precision` decimals. What can't be
 * computed leaves the first operand as it is.
 */
export function calculate<A>(
  operation: keyof typeof OPERATIONS,
  a: A,
  b: unknown,
  precision = DEFAULT_PRECISION,
  fixed = false,
): A | string {
  const [left, right] = [toDecimal(a), toDecimal(b)];
  const decimals = precision >= 0 && Number.isFinite(precision) ? Math.trunc(precision) : DEFAULT_PRECISION;
  if (!left || !right || (operation === 'div' && right.eq(0))) return a;
  return OPERATIONS[operation](left, right, decimals).toFixed(fixed ? decimals : undefined);
}
