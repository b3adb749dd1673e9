/*
 * Adds the errors of a recurrence rule to a record's validation, with error keys translated to the
 * user's language.
 */
import { mapValues, merge } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { checkRule } from './recurrence-rule';

/** Makes the validation of a record include its recurrence. */
export function validateRule(record: TarvoBean, getRule: () => Attributes): void {
  record.addValidationTask('recurrence', (fields, errors, next) => {
    const found = mapValues(checkRule(getRule()), (broken) =>
      mapValues(broken, (detail) => (typeof detail === 'string' ? app.lang.get(detail) : detail)),
    );
    // Merging writes into the given errors, so those already found for other fields stay.
    next(null, fields, merge(errors, found));
  });
}
