import type { HelperDelegate } from 'handlebars';
import { isObject } from 'lodash-es';
import { app } from '../../app';
import type { ViewField } from '../../metadata/metadata-types';
import { takeOptions } from './helper-options';

/** Helpers that draw their block when something is so, else the block after "else". */
export const conditionHelpers = {
  eq: toBlock(isLooselyEqual),
  notEq: toBlock((a, b) => !isLooselyEqual(a, b)),
  has: toBlock(includes),
  notHas: toBlock((value, list) => !includes(value, list)),
  isSortable: toBlock((module: string, field: ViewField) => app.utils.isSortable(module, field)),
  match: toBlock(matches),
  notMatch: toBlock((value, pattern: string) => !matches(value, pattern)),
};

/** Makes a block helper of a condition. The engine's options come after the values. */
export function toBlock<Values extends unknown[]>(test: (...values: Values) => boolean): HelperDelegate {
  return function (this: unknown, ...args: unknown[]) {
    const { fn, inverse } = takeOptions(args);
    // The template decides what is compared.
    return test(...(args as Values)) ? fn(this) : inverse(this);
  };
}

/** Numbers and texts of the same value are equal: records have both. */
function isLooselyEqual(a: unknown, b: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: the conversion is what templates count on
  return a == b;
}

/** Whether a list, or the values of an object, hold the value; anything else is compared itself. */
function includes(value: unknown, list: unknown): boolean {
  return isObject(list) ? Object.values(list).includes(value) : list === value;
}

/** The pattern stands in the template itself, never in data: a pattern from outside could stop the app. */
function matches(value: unknown, pattern: string): boolean {
  return new RegExp(pattern).test(String(value ?? ''));
}
