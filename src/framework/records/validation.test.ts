/*
 * Checks which errors records report for invalid values, and that such a record isn't saved.
 * `isValidAsync` passes its callback a flag and the errors by field and rule. Most tests look at
 * the callback right after the call, so it has to run synchronously there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { setUpApp } from './test-app';

// Also restores `supportedFeatures`, which one of the tests changes.
beforeEach(setUpApp);

const mia = { email_address: 'mia@lime.example' };

// Undefined as the last value means valid: `status` isn't required, and the server fills `id`. The
// text "many" breaks only `number`, because comparing the minimum with NaN is false.
test.each([
  ['name', '  ', { required: true }],
  ['name', 'A name that is too long', { maxLength: 20 }],
  ['employees', 0, { minValue: 1 }],
  ['employees', 'many', { number: 'many' }],
  ['email', [mia, { email_address: 'mia@' }], { email: ['mia@'] }],
  ['email', [mia, { email_address: 'Mia@Lime.example' }], { duplicateEmail: ['mia@lime.example'] }],
  ['logo', '', { required: true }],
  ['status', '', undefined],
  ['id', undefined, undefined],
])('%s with the value %j', (field, value, broken) => {
  const record = app.data.createBean('Accounts', { [field]: value });
  const callback = vi.fn();
  // Checks just this field, as the record lacks other required ones.
  record.isValidAsync([field], callback);
  expect(callback).toHaveBeenCalledWith(!broken, broken ? { [field]: broken } : {});
});

test('a field can be empty if its value was erased for privacy or pictures can’t be uploaded', () => {
  app.supportedFeatures.fileUpload = false;
  const callback = vi.fn();
  app.data.createBean('Accounts', { _erased_fields: ['name'] }).isValidAsync(undefined, callback);
  expect(callback).toHaveBeenCalledWith(true, {});
});

test.each([0, 1])('a required collection needs a record, and has %i', (count) => {
  const calls = app.data.createBeanCollection('Calls', count ? [{ id: 'c1' }] : []);
  const callback = vi.fn();
  // Brings its own definition, since `calls` is a link in the sample module, and links are never
  // required.
  const field = { name: 'calls', type: 'collection', required: true };
  app.data.createBean('Accounts', { calls }).isValidAsync([field], callback);
  expect(callback).toHaveBeenCalledWith(count > 0, count ? {} : { calls: { required: true } });
});

test('compares a field with another one, and returns its label for the message', () => {
  const record = app.data.createBean('Calls', { start: '2024-05-02', end: '2024-05-01' });
  // The sample module has no `end` field, so the label must come from here. `app.lang.get` returns
  // the key unchanged.
  record.fields = { end: { name: 'end', vname: 'LBL_END' } };
  const callback = vi.fn();
  record.isValidAsync([{ name: 'start', validation: { type: 'isbefore', compareto: 'end' } }], callback);
  expect(callback).toHaveBeenCalledWith(false, { start: { isBefore: 'LBL_END' } });
});

test('does not save an invalid record, tells its fields why, and runs the validation tasks of screens', async () => {
  const record = app.data.createBean('Accounts', { name: 'Lime' });
  const onError = vi.fn();
  record.on('error:validation:name', onError);
  record.addValidationTask('taken', (fields, errors, next) => {
    errors.name = { ...errors.name, taken: 'Lime' };
    next(null, fields, errors);
  });
  const saved = record.saveAsync(null, { fields: ['name'], fieldsToValidate: ['name'] });
  // `saveAsync` creates this error in `complete`, so that callback has to run even if validation
  // stops the save.
  await expect(saved).rejects.toMatchObject({ name: 'AbortError' });
  expect(onError).toHaveBeenCalledWith({ taken: 'Lime' });
});
