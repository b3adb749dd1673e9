/*
 * Checks the edit form in the page against requests that the test answers or fails itself. Most
 * tests open a stored account, type into its inputs and look at the marked fields, the focus and
 * the alerts. What the form shows is set through the metadata before it is opened.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { FIELDS, getInput, openStored, STORED, setFields, setUpForms, type } from './test-form';

beforeEach(setUpForms);

test('the first wrong value is shown and ready to be corrected; nothing is sent, nor told elsewhere', async () => {
  const view = openStored();
  type('name', '');
  type('employees', '-4');
  // Forgets the requests made while opening, so the empty list below speaks of the save alone.
  requests.length = 0;
  expect(await view.save()).toEqual({ result: 'invalid' });
  const wrong = document.querySelectorAll('.field.error');
  expect([wrong.length, wrong[0]?.contains(getInput('name')), document.activeElement]).toEqual([
    2,
    true,
    getInput('name'),
  ]);
  expect([requests, app.alert.get('validation_error')?.level]).toEqual([[], 'error']);
  // Leaving the form has to take its alert along, since it speaks of values that are no longer on
  // the screen.
  app.controller.clean({ disposeAll: true });
  expect(app.alert.get('validation_error')).toBeUndefined();
});

test('a value that the server refuses is marked at its field', async () => {
  const view = openStored();
  type('employees', '8');
  const saving = view.save();
  // The update isn't sent at once when save is called, so the test waits for it before it refuses
  // it.
  await vi.waitFor(() => expect(lastRequest().line).toBe('update Accounts/a1'));
  lastRequest().fail(422, { error: 'invalid_parameter', error_message: 'Invalid value for employees' });
  await saving;
  expect(document.querySelector('.field.error')?.textContent).toContain('Invalid value for employees');
  expect(document.activeElement).toBe(getInput('employees'));
});

test('a group of fields that the app does not know is shown as its fields', () => {
  // No input is drawn for size itself; the form shows the employees field inside it, with its
  // stored value.
  setFields([{ name: 'size', type: 'fieldset', fields: ['employees'] }]);
  openStored();
  expect([getInput('size'), getInput('employees')?.value]).toEqual([null, '5']);
});

test('a form that follows a dropdown keeps what was entered, and says why it looks different', () => {
  const meta = { panels: [{ fields: FIELDS.slice(0, 2) }] };
  Object.assign(app.metadata, { getDropdownViews: () => ({ status: { Old: { meta } } }) });
  openStored();
  type('name', 'Mill');
  expect([getInput('employees')?.value, app.alert.get('drop_down_change')]).toEqual(['5', undefined]);
  type('status', 'Old');
  // The typed status only counts once its input loses the focus, and then the form changes.
  getInput('status')?.blur();
  expect([getInput('employees'), getInput('name')?.value]).toEqual([null, 'Mill']);
  expect(app.alert.get('drop_down_change')).toBeDefined();
});

test('a record can be deleted once it is there, by those who may; parts that are locked are told of', () => {
  // Gives undefined without a button, true for a hidden one and false for one that can be used.
  const getButton = () => document.querySelector('.delete')?.classList.contains('hide');
  app.controller.navigate('Accounts/create');
  expect(getButton()).toBeUndefined();
  app.controller.navigate('Accounts/a1/edit');
  // The record hasn't arrived yet, so the button is there but hidden.
  expect(getButton()).toBe(true);
  lastRequest().answer({ ...STORED, locked_fields: ['name'] });
  expect([getButton(), app.alert.get('LockedFieldsWarning')?.level]).toEqual([false, 'warning']);
  openStored({ sales_stage: 'Closed Won' });
  expect(getButton()).toBe(true);
});

// The same field is left out for a stored record and shown for a new one, so the metadata alone
// doesn't decide.
test('guests are invited with a new record only', () => {
  setFields([{ name: 'send_invites', type: 'text' }]);
  openStored();
  expect(getInput('send_invites')).toBeNull();
  app.controller.navigate('Accounts/create');
  expect(getInput('send_invites')).not.toBeNull();
});
