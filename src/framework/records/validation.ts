import { isString, uniq } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import { isEmptyValue } from '../utils/objects';
import { isValidEmailAddress } from '../utils/text';
import type { Bean } from './bean';

declare module '../app' {
  interface Services {
    validation: typeof validation;
  }
}

/** Says nothing of a valid value; otherwise the detail that its message needs, such as the limit. */
export type Validator = (field: FieldDefinition, value: unknown, record: Bean) => unknown;

/** Types whose length depends on what a user types. */
const TEXT_TYPES = [
  'name',
  'fullname',
  'varchar',
  'text',
  'textarea',
  'phone',
  'url',
  'username',
  'password',
];
const NUMBER_TYPES = ['int', 'float', 'decimal', 'currency'];

/** What the server fills itself. */
const SERVER_TYPES = ['id', 'link'];

/** Rules by the names that their messages have. Extensions add their own. */
const validators: Record<string, Validator> = {
  maxLength: (field, value) => (exceeds(getLength(field, value), field.len) ? field.len : undefined),
  minLength: (field, value) => (exceeds(field.minlen, getLength(field, value)) ? field.minlen : undefined),
  maxValue: ({ max }, value) => (exceeds(value, max) ? max : undefined),
  minValue: ({ min }, value) => (exceeds(min, value) ? min : undefined),
  number: ({ type = '' }, value) =>
    NUMBER_TYPES.includes(type) && !Number.isFinite(Number(value)) ? String(value) : undefined,
  email: ({ type }, value) => {
    const invalid = getAddresses(type, value).filter((address) => !isValidEmailAddress(address));
    return invalid.length ? invalid : undefined;
  },
  duplicateEmail: ({ type }, value) => {
    const addresses = getAddresses(type, value).map((address) => address.toLowerCase());
    const repeated = addresses.filter((address, index) => addresses.indexOf(address) < index);
    return repeated.length ? uniq(repeated) : undefined;
  },
  isBefore: compareWith('isbefore', (value, other) => Date.parse(value) <= Date.parse(other)),
  isAfter: compareWith('isafter', (value, other) => Date.parse(value) >= Date.parse(other)),
  greaterThan: compareWith('greaterthan', (value, other) => Number(value) > Number(other)),
  lessThan: compareWith('lessthan', (value, other) => Number(value) < Number(other)),
};

/** True for a required field without a value. A picture can't be asked for where none can be uploaded. */
function requiredValidator(
  field: FieldDefinition,
  _name: string,
  _record: Bean,
  value: unknown,
): true | undefined {
  const { type = '', required, auto_increment } = field;
  if (!required || auto_increment || SERVER_TYPES.includes(type)) return undefined;
  if (type === 'image' && !app.supportedFeatures.fileUpload) return undefined;
  return isMissing(value) || undefined;
}

/** Rules for the values of fields. */
export const validation = { requiredValidator, validators };

/** Blanks alone are no value. */
function isMissing(value: unknown): boolean {
  return isEmptyValue(isString(value) ? value.trim() : value);
}

/** Whether both are numbers and the first one is larger. */
function exceeds(value: unknown, limit: unknown): boolean {
  return !isMissing(value) && !isMissing(limit) && Number(value) > Number(limit);
}

function getLength({ type = '' }: FieldDefinition, value: unknown): number | undefined {
  return TEXT_TYPES.includes(type) && isString(value) ? value.length : undefined;
}

function getAddresses(type: string | undefined, value: unknown): string[] {
  if (type !== 'email' || !Array.isArray(value)) return [];
  return value.map((entry) => entry.email_address).filter(Boolean);
}

/** A rule for fields that name another one to compare with; its detail is that field's label. */
function compareWith(rule: string, holds: (value: string, other: string) => boolean): Validator {
  return (field, value, record) => {
    const { type, compareto } = field.validation ?? {};
    const other = compareto && record.get(compareto);
    if (type !== rule || !other || holds(String(value), String(other))) return undefined;
    const label = record.getFieldDefinition(compareto)?.vname ?? compareto;
    return app.lang.get(label, record.module);
  };
}
