import dayjs from 'dayjs';
import { isObject } from '../http/api-request.ts';
import type { SampleField } from '../module-definition.ts';
import { fold } from './fold.ts';

/** The type that values are compared as. Both sides of a comparison have the same type. */
export type Comparable = string | number;

/** How to store, compare and search the values of some field types. */
export interface Kind {
  /** The value of a field that nobody has set. Clients get it and may send it back. */
  unset: unknown;
  /** Converts an outside value to its stored form; returns undefined if the value is invalid. */
  clean(value: unknown): unknown;
  /** The stored value for filters and sorting: undefined if empty, and a list if any of several values may match. */
  compare(value: unknown): Comparable | undefined | Comparable[];
  /**
   * The range of values that match a search value: a day matches all its moments. Undefined if the value is malformed.
   */
  span(value: unknown): [from: Comparable, to: Comparable] | undefined;
}

const text: Kind = {
  unset: '',
  clean: (value) => (isPlain(value) ? value : undefined),
  compare: (value) => (isEmpty(value) ? undefined : fold(String(value))),
  span: (value) => (isPlain(value) ? just(fold(String(value))) : undefined),
};

const number: Kind = {
  unset: '',
  clean: (value) => (isNumeric(value) ? value : undefined),
  compare: (value) => (isEmpty(value) ? undefined : Number(value)),
  span: (value) => (isNumeric(value) ? just(Number(value)) : undefined),
};

const bool: Kind = {
  unset: false,
  clean: toFlag,
  compare: (value) => (toFlag(value) ? 1 : 0),
  span: (value) => {
    const flag = toFlag(value);
    return flag === undefined ? undefined : just(flag ? 1 : 0);
  },
};

const date: Kind = {
  unset: '',
  clean: toDay,
  compare: (value) => (isEmpty(value) ? undefined : String(value)),
  span: (value) => {
    const day = toDay(value);
    return day === undefined ? undefined : just(day);
  },
};

const datetime: Kind = {
  unset: '',
  clean: toMoment,
  compare: (value) => (isEmpty(value) ? undefined : String(value)),
  span: (value) => {
    // Days begin and end in the server's time zone.
    const times = String(value).length === 10 ? ['T00:00:00', 'T23:59:59'] : ['', ''];
    const [from, to] = times.map((time) => toMoment(`${value}${time}`));
    return from && to ? [from, to] : undefined;
  },
};

/** Several keys of a list, which clients may also send as one text: `^a^,^b^`. */
const keys: Kind = {
  unset: [],
  clean: (value) => {
    const list = typeof value === 'string' ? value.split(',').map((key) => key.replaceAll('^', '')) : value;
    return Array.isArray(list) && list.every((key) => typeof key === 'string') ? list : undefined;
  },
  compare: (value) => (Array.isArray(value) ? value.map((key) => fold(String(key))) : []),
  span: text.span,
};

/** A list of objects; a search compares any of the named members. */
function listOf(...members: string[]): Kind {
  return {
    unset: [],
    clean: (value) => (Array.isArray(value) && value.every(isObject) ? value : undefined),
    compare: (value) => {
      const entries = Array.isArray(value) ? value.filter(isObject) : [];
      return entries.flatMap((entry) => members.map((member) => fold(String(entry[member] ?? ''))));
    },
    span: text.span,
  };
}

/** Clients can also send the name of a tag instead of an object. */
const tags: Kind = {
  ...listOf('name', 'id'),
  clean: (value) =>
    Array.isArray(value) && value.every((tag) => isObject(tag) || typeof tag === 'string')
      ? value
      : undefined,
};

/** Values that the server stores without looking at them. */
const anything: Kind = { ...text, clean: (value) => value };

const KINDS: Record<string, Kind> = {
  bool,
  currency: number,
  currency_id: text,
  date,
  datetime,
  datetimecombo: datetime,
  decimal: number,
  double: number,
  email: listOf('email_address'),
  enum: text,
  float: number,
  fullname: text,
  id: text,
  int: number,
  multienum: keys,
  name: text,
  parent: text,
  parent_type: text,
  phone: text,
  radioenum: text,
  relate: text,
  tag: tags,
  teamset: listOf('id', 'name'),
  text,
  url: text,
  varchar: text,
};

export function kindOf(field: Pick<SampleField, 'type' | 'custom_type'>): Kind {
  return KINDS[field.custom_type ?? field.type] ?? anything;
}

export function isBelow(a: Comparable, b: Comparable): boolean {
  return typeof a === 'string' && typeof b === 'string' ? a < b : Number(a) < Number(b);
}

export function isEmpty(value: unknown): boolean {
  return (
    value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)
  );
}

function just(value: Comparable): [Comparable, Comparable] {
  return [value, value];
}

function isPlain(value: unknown): boolean {
  return ['string', 'number', 'boolean'].includes(typeof value);
}

function isNumeric(value: unknown): boolean {
  return Number.isFinite(value) || (typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value));
}

/** Reads a flag in any form that clients send; returns undefined for other values. */
export function toFlag(value: unknown): boolean | undefined {
  if (isEmpty(value)) return false;
  const index = ['false', 'true', '0', '1'].indexOf(String(value));
  return index < 0 ? undefined : index % 2 === 1;
}

/** Converts a moment to its day in the server's time zone. A day stays the same. */
export function toDay(value: unknown): string | undefined {
  return toMoment(value) && dayjs(String(value)).format('YYYY-MM-DD');
}

/**
 * Converts a moment to the server's only stored form: whole seconds in UTC. This way, moments can be compared as texts.
 */
export function toMoment(value: unknown): string | undefined {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d/.test(value)) return undefined;
  const moment = new Date(value);
  return Number.isNaN(moment.getTime()) ? undefined : `${moment.toISOString().slice(0, 19)}Z`;
}
