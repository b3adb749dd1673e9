import { isEmpty, omit, omitBy } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import type { Bean } from './bean';
import type { FieldSet } from './sync-options';

/** The validation errors by field name. Each maps the broken rules to their details, such as the limit. */
export type ValidationErrors = Record<string, Record<string, unknown>>;

/** A check of a record. It adds its errors to `errors` and then calls `next`, which it can do asynchronously. */
export type ValidationTask = (
  fields: FieldSet,
  errors: ValidationErrors,
  next: (failure: unknown, fields: FieldSet, errors: ValidationErrors) => void,
) => void;

/** Runs the tasks one after another. Each gets the fields and errors from the previous one. A failure stops the run. */
export function runValidationTasks(
  tasks: ValidationTask[],
  fields: FieldSet,
  done: (errors: ValidationErrors) => void,
  errors: ValidationErrors = {},
): void {
  const [task, ...rest] = tasks;
  if (!task) {
    done(errors);
    return;
  }
  task(fields, errors, (failure, nextFields, nextErrors) => {
    if (!failure) runValidationTasks(rest, nextFields, done, nextErrors);
  });
}

/** Validates a record's fields with the rules for their types. */
export function checkFields(record: Bean, fields: FieldSet): ValidationErrors {
  const errors: ValidationErrors = {};
  for (const member of Object.values(fields)) {
    const field = typeof member === 'string' ? record.getFieldDefinition(member) : member;
    if (!field) continue;
    const broken = checkField(record, field);
    if (!isEmpty(broken)) errors[field.name] = broken;
  }
  return errors;
}

function checkField(record: Bean, field: FieldDefinition): Record<string, unknown> {
  const value = record.get(field.name);
  const { requiredValidator, validators } = app.validation;
  const broken: Record<string, unknown> = {
    required: requiredValidator(field, field.name, record, value),
  };
  if (value || typeof value === 'number') {
    for (const [rule, validate] of Object.entries(omit(validators, 'url'))) {
      broken[rule] = validate(field, value, record);
    }
  }
  return omitBy(broken, (detail) => detail === undefined);
}

/** Ignores missing values in required fields if they were erased for privacy. */
export function allowErasedFields(errors: ValidationErrors, erased: string[]): ValidationErrors {
  const remaining = { ...errors };
  for (const name of erased) {
    if (remaining[name]) remaining[name] = omit(remaining[name], 'required');
  }
  return omitBy(remaining, isEmpty);
}
