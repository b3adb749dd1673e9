import type Big from 'big.js';
import { app } from '../app';
import { toDecimal } from '../utils/decimals';
import { completeNumberFormat } from '../utils/number-format';

declare module '../app' {
  interface Services {
    math: MathHelper;
  }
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
 * Arithmetic with decimals, never in binary floating point: 0.1 + 0.2 is 0.3. Numbers and their texts go in,
 * texts come out, rounded half away from zero. With `fixed` they have exactly `precision` decimals. What can't
 * be computed leaves the first operand as it is.
 */
export class MathHelper {
  round<A>(value: A, precision?: number, fixed?: boolean): A | string {
    return this._math('round', value, 0, precision, fixed);
  }

  add<A>(a: A, b: unknown, precision?: number, fixed?: boolean): A | string {
    return this._math('add', a, b, precision, fixed);
  }

  sub<A>(a: A, b: unknown, precision?: number, fixed?: boolean): A | string {
    return this._math('sub', a, b, precision, fixed);
  }

  mul<A>(a: A, b: unknown, precision?: number, fixed?: boolean): A | string {
    return this._math('mul', a, b, precision, fixed);
  }

  div<A>(a: A, b: unknown, precision?: number, fixed?: boolean): A | string {
    return this._math('div', a, b, precision, fixed);
  }

  /** Whether two amounts still differ when shown with the given decimals, by default the user's. */
  isDifferentWithPrecision(a: unknown, b: unknown, precision?: number): boolean {
    const wanted = precision || app.user.getPreference('decimal_precision');
    const decimals = completeNumberFormat({ precision: wanted }).precision;
    return Number(this.round(this.getDifference(a, b), decimals)) !== 0;
  }

  getDifference<A>(a: A, b: unknown, absolute?: false): A | string;
  getDifference(a: unknown, b: unknown, absolute: true): number;
  getDifference(a: unknown, b: unknown, absolute = false): unknown {
    const difference = this.sub(a, b);
    return absolute ? Math.abs(Number(difference)) : difference;
  }

  _math<A>(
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
}
