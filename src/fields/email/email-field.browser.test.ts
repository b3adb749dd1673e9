/*
 * Drives the list of e-mail addresses on a form and on a detail screen, and checks that the
 * record's email list and its email1 field stay in step. A helper opens the form and returns
 * functions that type into a row, choose an action and read the state. Rows are numbered as they
 * are shown, with the primary address first, and -1 is the row for a new address. The action sheet
 * is a mock, so the tests pick an action by calling the callback it received.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { Dialogs } from '../../ui/overlays/dialogs';
import { openField, setUpFields } from '../test-field';
import { readAddresses } from './addresses';

const email = { name: 'email', type: 'email' };
const others = [{ name: 'email1', type: 'varchar' }];
const showActionSheet = vi.fn<Dialogs['showActionSheet']>();

beforeEach(() => {
  setUpFields();
  Object.assign(app, { dialogs: { showActionSheet } });
});

/**
 * The flags are texts, as isOn has to read them. Ann comes first in the list, but Bob is primary,
 * so Bob is row 0 and Ann is row 1.
 */
const ann = { email_address: 'ann@x.example', primary_address: '0', opt_out: '1' };
const bob = { email_address: 'bob@x.example', primary_address: '1', invalid_email: '1' };

function openForm(values: Attributes = { email: [ann, bob] }) {
  const field = openField('edit', email, values, { others });
  const { model, $el } = field;
  return {
    field,
    type: (row: number, text: string) => $el.find(`[email-id="${row}"] input`).val(text).trigger('change'),
    /** Opens the actions for the address in a row and taps the one with this label. */
    choose: (row: number, label: string) => {
      $el.find(`[email-id="${row}"] .actions-btn`).trigger('click');
      const [labels = [], options] = showActionSheet.mock.lastCall ?? [];
      // A label that wasn't offered gives -1, which has to change nothing.
      options?.onSelectCb?.(labels.indexOf(label));
    },
    getState: () => ({
      email1: model.get('email1'),
      addresses: readAddresses(model.get('email')).map((entry) => entry.email_address),
    }),
  };
}

it('lists the primary address first, and also stores it in its own field', () => {
  const { type, getState } = openForm();
  expect(getState()).toEqual({ email1: 'bob@x.example', addresses: ['bob@x.example', 'ann@x.example'] });
  type(0, ' rob@x.example ');
  // Emptying an input keeps its row. Only the remove action takes an address away.
  type(1, '');
  expect(getState()).toEqual({ email1: 'rob@x.example', addresses: ['rob@x.example', ''] });
});

it('adds an address without redrawing the other rows, which the user may tap next', () => {
  const { field, type, getState } = openForm({ email: [] });
  expect(field.model.has('email1')).toBe(false);
  type(-1, 'ann@x.example');
  // The change event has already added the address, so this tap must not add it twice.
  field.$('.field--email__add').trigger('click');
  const first = field.$('[email-id="0"]').get(0);
  type(-1, 'bob@x.example');
  expect(getState()).toEqual({ email1: 'ann@x.example', addresses: ['ann@x.example', 'bob@x.example'] });
  expect(field.$('[email-id="0"]').get(0)).toBe(first);
});

it('replaces the selected address with what the user types, also if another one has arrived', async () => {
  const { field, getState } = openForm({ email: [bob] });
  field.$('input').trigger('focus').trigger('select');
  // Arrives while the old text is selected. The selection has to survive, or the typed text would
  // be added to the new address instead of replacing it.
  field.model.set({ email: [{ ...bob, email_address: 'robert@x.example' }] });
  await userEvent.keyboard('rob@x.example{Tab}');
  expect(getState().addresses).toEqual(['rob@x.example']);
});

it('offers only the actions that make sense for an address', () => {
  const { field, choose, getState } = openForm();
  choose(1, 'LBL_EMAIL_ACTION_SET_OPT_IN');
  // Bob is primary already, so this action isn't on the sheet and nothing changes. The labels
  // below are the ones for Bob, who is invalid but hasn't opted out.
  choose(0, 'LBL_EMAIL_ACTION_SET_PRIMARY');
  expect(showActionSheet.mock.lastCall?.[0]).toEqual([
    'LBL_EMAIL_ACTION_SET_OPT_OUT',
    'LBL_EMAIL_ACTION_SET_VALID',
    'LBL_REMOVE',
  ]);
  // Ann moves up to row 0 and becomes primary, so email1 has to follow.
  choose(0, 'LBL_REMOVE');
  expect(field.model.get('email')).toMatchObject([{ opt_out: false, primary_address: true }]);
  expect(getState().email1).toBe('ann@x.example');
  choose(0, 'LBL_REMOVE');
  expect(getState()).toEqual({ email1: '', addresses: [] });
});

it('keeps an address of a colleague that arrives while the user chooses an action for another one', () => {
  const { field, getState } = openForm();
  field.$('[email-id="0"] .actions-btn').trigger('click');
  // Bob was shown first when the sheet opened, but is now third in the list. Removing by the old
  // position could delete somebody else.
  field.model.set('email', [{ email_address: 'cy@x.example' }, ann, bob]);
  const [labels = [], options] = showActionSheet.mock.lastCall ?? [];
  options?.onSelectCb?.(labels.indexOf('LBL_REMOVE'));
  expect([...getState().addresses].sort()).toEqual(['ann@x.example', 'cy@x.example']);
});

it('marks invalid addresses until the user changes them', () => {
  const { field, type } = openForm();
  // The error names the addresses themselves, not their rows, so only Ann's input is marked.
  field.model.trigger('error:validation:email', { email: ['ann@x.example'] });
  expect(field.$('.field__control.error input').val()).toBe('ann@x.example');
  type(1, 'ann@y.example');
  expect(field.$('.error')).toHaveLength(0);
});

it('lets the user write to valid addresses, and shows which of them have opted out', () => {
  const sendEmailAction = vi.fn();
  Object.assign(app, { emailParticipants: { sendEmailAction } });
  const field = openField('detail', email, { email: [ann, bob] });
  // Bob's address is invalid, so it gets no link.
  expect(field.$('a').text()).toBe('ann@x.example');
  expect(field.$('a + span').text()).toBe('LBL_EMAIL_ACTION_SET_OPT_OUT');
  field.$('a').trigger('click');
  // The index counts in the order shown, primary first. Ann is therefore 1, although she is first
  // in the given list.
  expect(sendEmailAction).toHaveBeenCalledWith(field.model, { emailIndex: 1 });
});
