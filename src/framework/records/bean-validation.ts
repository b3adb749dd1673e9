import { isEmpty, omit, omitBy } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import type { Bean } from './bean';
import type { FieldSet } from './sync-options';

/** Field name to what is wrong with it: name of the rule to its detail, such as the limit. */
export type ValidationErrors = Record<string, Record<string, unknown>>;

/**
 * One check of a record. It adds what it finds to the errors and hands on to the next one, whenever it is
 * done.
 */
export type ValidationTask = (
  fields: FieldSet,
  errors: ValidationErrors,
  next: (failure: unknown, fields: FieldSet, errors: ValidationErrors) => void,
) => void;

/**
 * Runs the tasks one after another, each with the fields and errors of the one before. A failure ends the
 * run.
 */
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

/** Checks the values of a record's fields by the rules for their types. */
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

/** Fields whose values were erased for privacy may stay empty. */
export function allowErasedFields(errors: ValidationErrors, erased: string[]): ValidationErrors {
  const remaining = { ...errors };
  for (const name of erased) {
    if (remaining[name]) remaining[name] = omit(remaining[name], 'required');
  }
  return omitBy(remaining, isEmpty);
}
