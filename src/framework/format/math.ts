/*
 * Passes each operation by name to `calculate`, through the single method `_math`. Results are
 * decimal texts, but a first operand that can't be calculated with comes back as it was, hence the
 * return type `A | string`. The comparison of amounts builds on this: it subtracts, rounds the
 * difference and checks whether anything is left.
 */
import { app } from '../app';
import { calculate } from '../utils/decimals';
import { completeNumberFormat } from '../utils/number-format';

/**
 * This adds only the type of `app.math`. An instance must be assigned to `app` before it is used.
 */
declare module '../app' {
  interface Services {
    math: MathHelper;
  }
}

/** Decimal arithmetic, based on `calculate`. */
export class MathHelper {
  round<A>(value: A, precision?: number, fixed?: boolean): A | string {
    // Rounding has no second operand, so 0 fills its place and keeps the precision in the fourth
    // position.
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

  _math<A>(...operands: Parameters<typeof calculate<A>>): A | string {
    return calculate(...operands);
  }

  // For extensions

  /** Whether two amounts differ when they're shown with the given number of decimals, by default the user's. */
  isDifferentWithPrecision(a: unknown, b: unknown, precision?: number): boolean {
    const wanted = precision || app.user.getPreference('decimal_precision');
    const decimals = completeNumberFormat({ precision: wanted }).precision;
    // `round` returns a text such as "0.00", which would never equal the number 0 without the
    // conversion.
    return Number(this.round(this.getDifference(a, b), decimals)) !== 0;
  }

  getDifference<A>(a: A, b: unknown, absolute?: false): A | string;
  getDifference(a: unknown, b: unknown, absolute: true): number;
  getDifference(a: unknown, b: unknown, absolute = false): unknown {
    const difference = this.sub(a, b);
    // For 1 and 1.2, `sub` gives "-0.2" and the absolute result is the number 0.2.
    return absolute ? Math.abs(Number(difference)) : difference;
  }
}
