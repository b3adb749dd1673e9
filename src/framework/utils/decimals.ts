import Big from 'big.js';

/** The value as a decimal, or nothing when it is neither a finite number nor the text of one. */
export function toDecimal(value: unknown): Big | undefined {
  const text = typeof value === 'number' ? String(value) : typeof value === 'string' ? value.trim() : '';
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? new Big(text.replace('+', '')) : undefined;
}
