import { cloneDeepWith, isArray, isDate, isEqual, isObjectLike, isPlainObject, pickBy } from 'lodash-es';

/** A deep copy of plain data. Records, contexts and other instances inside stay the same objects. */
export function deepCopy<Value>(value: Value): Value {
  return cloneDeepWith(value, keepInstances);
}

function keepInstances(part: unknown): unknown {
  const isData = !isObjectLike(part) || isArray(part) || isPlainObject(part) || isDate(part);
  return isData ? undefined : part;
}

/** The members of the first object whose values differ in the second. */
export function getChangedProps<Props extends object>(first: Props, second: object): Partial<Props> {
  const other = new Map<string, unknown>(Object.entries(second));
  return pickBy(first, (value, key) => !isEqual(value, other.get(key)));
}
