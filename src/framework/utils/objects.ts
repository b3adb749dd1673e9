import {
  isArray,
  isBoolean,
  isDate,
  isEmpty,
  isEqual,
  isNumber,
  isPlainObject,
  mapValues,
  pickBy,
} from 'lodash-es';

/**
 * Copies plain data deeply. Records, contexts and other class instances in it aren't copied. Much faster than the
 * general `cloneDeep`, because the data has no cycles.
 */
export function deepCopy<Value>(value: Value): Value;
export function deepCopy(value: unknown): unknown {
  if (isArray(value)) return value.map((part) => deepCopy(part));
  if (isPlainObject(value)) return mapValues(value as object, (part: unknown) => deepCopy(part));
  return isDate(value) ? new Date(value) : value;
}

/** The members of the first object whose values differ from the second's. */
export function getChangedProps<Props extends object>(first: Props, second: object): Partial<Props> {
  const other = new Map<string, unknown>(Object.entries(second));
  return pickBy(first, (value, key) => !isEqual(value, other.get(key)));
}

/** Whether the value is empty. Numbers, dates and booleans never are. */
export function isEmptyValue(value: unknown): boolean {
  return !isNumber(value) && !isBoolean(value) && !isDate(value) && isEmpty(value);
}

/** For each member of both objects, whether it differs. Undefined if both objects are empty. */
export function changed(a: object, b: object): Record<string, boolean> | undefined {
  const [first, second] = [new Map(Object.entries(a)), new Map(Object.entries(b))];
  const differs = (_value: unknown, key: string) =>
    !first.has(key) || !second.has(key) || !isEqual(first.get(key), second.get(key));
  return isEmpty(a) && isEmpty(b) ? undefined : mapValues({ ...a, ...b }, differs);
}
