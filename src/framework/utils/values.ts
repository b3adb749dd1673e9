import { isBoolean, isDate, isEmpty, isEqual, isNumber, mapValues } from 'lodash-es';

/** Whether there is nothing in the value. A number, a date and a yes or no always say something. */
export function isEmptyValue(value: unknown): boolean {
  return !isNumber(value) && !isBoolean(value) && !isDate(value) && isEmpty(value);
}

/** For each member of either object whether it differs in the other; nothing for two empty objects. */
export function changed(a: object, b: object): Record<string, boolean> | undefined {
  const [first, second] = [new Map(Object.entries(a)), new Map(Object.entries(b))];
  const differs = (_value: unknown, key: string) =>
    !first.has(key) || !second.has(key) || !isEqual(first.get(key), second.get(key));
  return isEmpty(a) && isEmpty(b) ? undefined : mapValues({ ...a, ...b }, differs);
}
