import Big from 'big.js';

/** Converts the value to a decimal. Returns undefined if it isn't a finite number or the text of one. */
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
 * Decimal arithmetic without binary rounding errors: 0.1 + 0.2 is 0.3. Takes numbers or their texts and returns a text,
 * rounded half away from zero. With `fixed`, the result has exactly `precision` decimals. If the result can't be
 * computed, returns the first operand unchanged.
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
