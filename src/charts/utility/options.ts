import { forward, isFunction } from '../base/accessors';
import { toNative } from './numbers';

export const identity = <Value>(value: Value) => value;

/** A function that gives the value, unless the value is a function already. */
export function functor<Value>(value: Value) {
  return isFunction(value) ? value : () => value;
}

/** Gives a target the accessors of a source; what would return the source returns the target. */
export function rebind<Target extends object, Source extends object, Name extends keyof Source & string>(
  target: Target,
  source: Source,
  ...names: Name[]
) {
  return Object.assign(
    target,
    forward(source, names, () => target),
  );
}

/** Calls many accessors of a chart, each with the value of its name; the items of a list are its arguments. */
export function optionsFunc<Chart extends object>(this: Chart, options?: Record<string, unknown>): Chart {
  for (const [name, given] of Object.entries(options ?? {})) {
    const access: unknown = Reflect.get(this, name);
    const value = toNative(given);
    if (isFunction(access)) access.apply(this, Array.isArray(value) ? value : [value]);
  }
  return this;
}
