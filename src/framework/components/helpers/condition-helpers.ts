import type { HelperDelegate, HelperOptions } from 'handlebars';
import { isObject } from 'lodash-es';
import { app } from '../../app';
import type { ViewField } from '../../metadata/metadata-types';
import { takeOptions } from './helper-options';

/** Helpers that render their block if a condition is true, otherwise the block after "else". */
export const conditionHelpers = {
  eq: toBlock(isLooselyEqual),
  notEq: toBlock((a, b) => !isLooselyEqual(a, b)),
  has: toBlock(includes),
  notHas: toBlock((value, list) => !includes(value, list)),
  isSortable: toBlock((module: string, field: ViewField) => app.utils.isSortable(module, field)),
  match: toBlock(matches),
  notMatch: toBlock((value, pattern: string) => !matches(value, pattern)),
};

/**
 * Turns a condition into a helper for blocks, `{{#eq a b}}`, and for the conditions of other ones, `{{#if (eq a b)}}`. The engine
 * passes its options after the values; the condition gets the named ones of them, as in `field="name"`.
 */
export function toBlock<Values extends unknown[]>(test: (...values: Values) => boolean): HelperDelegate {
  return function (this: unknown, ...args: unknown[]) {
    const { fn, inverse, hash }: Partial<HelperOptions> = takeOptions(args);
    // The types of the values depend on the template.
    const isTrue = test(...([...args, hash] as Values));
    if (!fn || !inverse) return isTrue;
    return isTrue ? fn(this) : inverse(this);
  };
}

/** Compares numbers and texts by value, because records contain both. */
function isLooselyEqual(a: unknown, b: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: templates rely on the conversion
  return a == b;
}

/** Whether a list or the values of an object contain the value. Anything else is compared directly. */
function includes(value: unknown, list: unknown): boolean {
  return isObject(list) ? Object.values(list).includes(value) : list === value;
}

/** Only use patterns from the template itself, never from data: a malicious pattern could freeze the app. */
function matches(value: unknown, pattern: string): boolean {
  return new RegExp(pattern).test(String(value ?? ''));
}
