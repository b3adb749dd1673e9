import { isString, uniq } from 'lodash-es';
import { app } from '../app';
import { isNumberType, isTextType } from '../metadata/field-types';
import type { FieldDefinition } from '../metadata/metadata-types';
import { membersOf } from '../utils/members';
import { isEmptyValue } from '../utils/objects';
import { isValidEmailAddress } from '../utils/text';
import type { Bean } from './bean';

declare module '../app' {
  interface Services {
    validation: typeof validation;
  }
}

/** Returns undefined for a valid value, otherwise the detail for the message, such as the limit. */
export type Validator = (field: FieldDefinition, value: unknown, record: Bean) => unknown;

/** Field types that the server fills itself. */
const SERVER_TYPES = ['id', 'link'];

/** Field types with the name of a related record, whose id is in another field. */
const RELATED_TYPES = ['relate', 'parent'];

/** Validation rules by name, which is also the name of their message. Extensions can add rules. */
const validators: Record<string, Validator> = {
  maxLength: (field, value) => (exceeds(getLength(field, value), field.len) ? field.len : undefined),
  minLength: (field, value) => (exceeds(field.minlen, getLength(field, value)) ? field.minlen : undefined),
  maxValue: ({ max }, value) => (exceeds(value, max) ? max : undefined),
  minValue: ({ min }, value) => (exceeds(min, value) ? min : undefined),
  // A discount is checked by its field, as long as the user can correct it there.
  number: ({ type }, value) =>
    isNumberType(type) && type !== 'discount' && !Number.isFinite(Number(value)) ? String(value) : undefined,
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

/** Returns true if a required field is empty. Images aren't required if the app can't upload files. */
function requiredValidator(
  field: FieldDefinition,
  _name: string,
  record: Bean,
  value: unknown,
): true | undefined {
  const { type = '', required, auto_increment, id_name } = field;
  if (!required || auto_increment || SERVER_TYPES.includes(type)) return undefined;
  // The name is missing if the user may not see the related record.
  if (RELATED_TYPES.includes(type) && id_name && !isMissing(record.get(id_name))) return undefined;
  if (type === 'image' && !app.supportedFeatures.fileUpload) return undefined;
  return isMissing(value) || undefined;
}

/** The validation rules for field values. */
export const validation = { requiredValidator, validators };

/** A text with only spaces counts as missing, and so does a collection without records, such as attachments. */
function isMissing(value: unknown): boolean {
  const { models = value } = membersOf(value);
  return isEmptyValue(isString(models) ? models.trim() : models);
}

/** Whether both values are numbers and the first is larger. */
function exceeds(value: unknown, limit: unknown): boolean {
  return !isMissing(value) && !isMissing(limit) && Number(value) > Number(limit);
}

function getLength({ type }: FieldDefinition, value: unknown): number | undefined {
  return isTextType(type) && isString(value) ? value.length : undefined;
}

function getAddresses(type: string | undefined, value: unknown): string[] {
  if (type !== 'email' || !Array.isArray(value)) return [];
  return value.map((entry) => entry.email_address).filter(Boolean);
}

/** A rule that compares the value with another field's. Its detail is the label of that field. */
function compareWith(rule: string, holds: (value: string, other: string) => boolean): Validator {
  return (field, value, record) => {
    const { type, compareto } = field.validation ?? {};
    const other = compareto && record.get(compareto);
    if (type !== rule || !other || holds(String(value), String(other))) return undefined;
    const label = record.getFieldDefinition(compareto)?.vname ?? compareto;
    return app.lang.get(label, record.module);
  };
}
