import type { FieldDefinition } from '../metadata/metadata-types';
import type { Bean } from './bean';

export type Validator = (field: FieldDefinition, value: unknown, record: Bean) => unknown;

/** Rules for the values of fields. */
export interface Validation {
  /** A detail when a required field has no value. */
  requiredValidator(field: FieldDefinition, name: string, record: Bean, value: unknown): unknown;
  /** By rule name: nothing for a valid value, else a detail such as the limit. */
  validators: Record<string, Validator>;
}

declare module '../app' {
  interface Services {
    validation: Validation;
  }
}
