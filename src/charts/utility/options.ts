import { forward, isFunction } from '../base/accessors';
import { toNative } from './numbers';

export const identity = <Value>(value: Value) => value;

/** Returns functions unchanged, and wraps any other value in a function. */
export function functor<Value>(value: Value) {
  return isFunction(value) ? value : () => value;
}

/** Copies accessors from a source to a target. Calls that would return the source return the target instead. */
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

/** Calls several accessors of a chart by name. The items of a list become separate arguments. */
export function optionsFunc<Chart extends object>(this: Chart, options?: Record<string, unknown>): Chart {
  for (const [name, given] of Object.entries(options ?? {})) {
    const access: unknown = Reflect.get(this, name);
    const value = toNative(given);
    if (isFunction(access)) access.apply(this, Array.isArray(value) ? value : [value]);
  }
  return this;
}
