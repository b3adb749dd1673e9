/*
 * Checks what a record's form shows, demands and stores when a dropdown value or a rule changes
 * its set of fields. Every test first calls startWithServer, then opens a form and works on it in
 * two ways: record.set stands for a finished change, while insertText leaves text in a focused
 * input until form.endTyping or a change of focus hands it over. Metadata is changed before
 * openForm. Results are read from the save, from the form's fields or, through read, from what the
 * server has stored.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { type } from './test-form';
import { create, openForm, read, sendAsColleague, startWithServer } from './test-server-form';

/*
 * Solved cases have a form of their own: with a closing note, and without the time of an answer. An escalated case needs
 * both, each as soon as its form shows it.
 */

const follow_up_datetime = '2027-03-01T10:00:00Z';
const closing_note = 'Called again: all is well.';

// In each row, own is what the form of the starting status needs, and missing is what the form of
// the next status needs in addition.
test.each<[what: string, status: string, own: Attributes, next: string, missing: Attributes]>([
  ['a solved case', 'Closed', { closing_note }, 'Assigned', { follow_up_datetime }],
  ['an open case', 'Assigned', { follow_up_datetime }, 'Closed', { closing_note }],
])('%s is saved with what its form shows, also when its status changes and returns', async (...row) => {
  const [, status, own, next, missing] = row;
  await startWithServer('dropdowns');
  const id = await create('Cases', { name: 'Cold oven', account_id: 'account-1', status, ...own });
  await create('Escalations', { name: 'Urgent', parent_type: 'Cases', parent_id: id, status: 'New' });
  // The row's missing value has a single key, which is the name of the field that the first form
  // doesn't show.
  const [hidden = ''] = Object.keys(missing);

  const { form, record } = await openForm(`Cases/${id}/edit`);
  // The same form is saved several times here, so it has to stay open after a successful save.
  form.skipNavigationAfterSave = true;
  form.unsaved?.begin();
  const save = async (changes: Attributes) => {
    record.set(changes);
    return (await form.save()).result;
  };
  expect(await save({ name: 'Cold oven, again' })).toBe('saved');
  // The refused save doesn't take the new status back. The record keeps it, so the next call only
  // has to add the missing value.
  expect(await save({ status: next })).toBe('invalid');
  expect(form.getField(hidden)?.el.querySelector('.error')).not.toBeNull();
  expect(await save(missing)).toBe('saved');
  expect(await save({ status })).toBe('saved');
  // Nothing is entered again for this second change: the value given two saves earlier must still
  // satisfy the form.
  expect(await save({ status: next, name: 'Cold oven' })).toBe('saved');
  // Both values are stored in the end, although neither of the two forms shows both.
  expect(await read(`Cases/${id}`)).toMatchObject({ name: 'Cold oven', status: next, ...own, ...missing });
});

// The note is stored while the case is still unsolved, when the form has no field for it. It has
// to appear as soon as the status asks for it, or the user would write over a note without having
// seen it.
test('a closing note is known before the case is solved, and nobody replaces it unseen', async () => {
  await startWithServer('dropdowns');
  const id = await create('Cases', { name: 'Cold oven', account_id: 'account-1', closing_note });
  const { form, record } = await openForm(`Cases/${id}/edit`);
  record.set('status', 'Closed');
  expect(form.getField('closing_note')?.$('.field-text').text()).toBe(closing_note);
  record.set('status', 'New');
  expect(form.getField('closing_note')).toBeUndefined();
  // With the status back at New nothing differs from the stored case, so having shown the note for
  // a moment doesn't count as a change.
  expect(form.hasUnsavedChanges()).toBe(false);
});

/**
 * Leaves out account_name, so that field is gone from the form once the status is Closed.
 */
const toSolved = { panels: [{ fields: ['name', 'status'] }] };
/**
 * Builds a rule that is worked out again when the status changes. For Closed, equal gives true,
 * which locks the target under ReadOnly; under SetVisibility the surrounding not turns it into
 * false, which hides the target.
 */
const ruleFor = (action: string, value: string, target = 'account_name') => ({
  hooks: ['edit'],
  trigger: 'true',
  triggerFields: ['status'],
  actions: [{ action, params: { target, value } }],
});

test.each([
  ['its form is left', { dropdownViews: { edit: { status: { Closed: { meta: toSolved } } } } }],
  ['a rule hides it', { dependencies: [ruleFor('SetVisibility', 'not(equal($status, "Closed"))')] }],
  ['a rule locks it', { dependencies: [ruleFor('ReadOnly', 'equal($status, "Closed")')] }],
])('an emptied field that has to be filled keeps its stored value when %s', async (_what, settings) => {
  await startWithServer('dropdowns');
  Object.assign(app.metadata.getModule('Cases') ?? {}, settings);
  const id = await create('Cases', { name: 'Cold oven', account_id: 'account-1', status: 'New' });

  const { form, record } = await openForm(`Cases/${id}/edit`);
  form.skipNavigationAfterSave = true;
  form.unsaved?.begin();
  // Taken before the field is emptied: the case was created with the account's id only, and the
  // name is needed for comparison later.
  const { account_name } = record.attributes;
  record.set({ account_id: '', account_name: '' });
  expect((await form.save()).result).toBe('invalid');
  // From here on the user can't fill the field any more, so its emptiness must not block the save,
  // and must not reach the server either.
  record.set('status', 'Closed');
  expect((await form.save()).result).toBe('saved');
  record.set('status', 'New');
  // The field comes back with the stored account, not with the emptied value that was refused
  // before.
  expect(form.getField('account_name')?.el.textContent).toContain(account_name);
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Cases/${id}`)).toMatchObject({ status: 'New', account_id: 'account-1', account_name });
});

// The rule hides billing_address, while the value that has to be filled belongs to
// billing_address_city. The check of the part must therefore follow the visibility of the whole.
test("an address that has to be filled doesn't stop the save while a rule hides it", async () => {
  await startWithServer('dropdowns');
  const { fields = {} } = app.metadata.getModule('Accounts') ?? {};
  Object.assign(fields.billing_address_city ?? {}, { required: true });
  const rule = ruleFor('SetVisibility', 'not(equal($account_type, "Partner"))', 'billing_address');
  const dependencies = [{ ...rule, triggerFields: ['account_type'] }];
  Object.assign(app.metadata.getModule('Accounts') ?? {}, { dependencies });
  const { form, record } = await openForm(`Accounts/${await create('Accounts', { name: 'Mill' })}/edit`);
  form.skipNavigationAfterSave = true;
  form.unsaved?.begin();
  const save = async (account_type: string) => {
    record.set({ account_type });
    return (await form.save()).result;
  };
  expect(await save('Customer')).toBe('invalid');
  expect(await save('Partner')).toBe('saved');
  // The demand is only suspended while the address is hidden: the city is still empty, so showing
  // the address again makes the record invalid again.
  expect(await save('Customer')).toBe('invalid');
});

// The form for Customer has no annual_revenue. The wrong number stops the save while its field is
// shown; afterwards the save succeeds and the stored 100 stays.
test("an amount that isn't a number keeps its stored value when its form is left", async () => {
  await startWithServer('dropdowns');
  const meta = { panels: [{ fields: ['name', 'account_type'] }] };
  Object.assign(app.metadata, { getDropdownViews: () => ({ account_type: { Customer: { meta } } }) });
  const id = await create('Accounts', { name: 'Mill', account_type: 'Prospect', annual_revenue: '100' });
  const { form, record } = await openForm(`Accounts/${id}/edit`);
  form.unsaved?.begin();
  record.set('annual_revenue', Number.NaN);
  expect((await form.save()).result).toBe('invalid');
  record.set('account_type', 'Customer');
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Accounts/${id}`)).toMatchObject({ account_type: 'Customer', annual_revenue: '100' });
});

test('a new case that was solved already comes back with its closing note after the session has expired', async () => {
  await startWithServer('dropdowns');
  const { form, record } = await openForm('Cases/create');
  form.unsaved?.begin();
  record.set({ status: 'Closed', closing_note });
  // Disposes of the form without saving. Opening the same route again has to bring back both the
  // status and the note, and with the status the form that belongs to it.
  app.controller.clean({ disposeAll: true });
  const next = await openForm('Cases/create');
  expect(next.form.getField('closing_note')?.$('.field-text').text()).toBe(closing_note);
  expect(next.form.getField('follow_up_datetime')).toBeUndefined();
});

test('text that is being typed stays when a colleague solves the case', async () => {
  await startWithServer('dropdowns');
  const id = await create('Cases', { name: 'Cold oven', account_id: 'account-1' });
  const { form, record } = await openForm(`Cases/${id}/edit`);
  type('name', 'Cold since Monday');
  // Stands for the colleague's change. It exchanges the form while the name is still being typed.
  record.set('status', 'Closed');
  expect(form.getField('closing_note')).toBeDefined();
  // Goes to whatever has the focus, at the cursor. The sentence only comes out whole if the new
  // form has given both back to the name.
  document.execCommand('insertText', false, ', all day');
  form.endTyping();
  expect(record.get('name')).toBe('Cold since Monday, all day');
});

test("a colleague's choice isn't passed on to the line items when it changes the form, but the user's is", async () => {
  await startWithServer('dropdowns');
  const fields = ['sales_stage', 'date_closed'].map((name) => ({ name, cascadable: true }));
  const meta = { panels: [{ fields }] };
  const sales_stage = { Negotiation: { meta } };
  Object.assign(app.metadata, { getDropdownViews: () => ({ sales_stage }) });
  const { form, record } = await openForm('Opportunities/opportunity-30/edit');
  form.unsaved?.begin();
  // The user's own choice, made before the colleague's arrives with the forced fetch.
  record.set('date_closed', '2027-05-05');
  await sendAsColleague('PUT', 'Opportunities/opportunity-30', { sales_stage: 'Negotiation' });
  await form.loadData({ forceFetch: true });
  expect(form.getField('amount')).toBeUndefined();
  // The boxes follow the order of the fields: sales_stage, set by the colleague, is unchecked, and
  // date_closed, set by the user, is checked.
  expect(form.$('[type=checkbox]').get()).toMatchObject([{ checked: false }, { checked: true }]);
  expect(record.attributes).toMatchObject({ sales_stage_cascade: '', date_closed_cascade: '2027-05-05' });
});

// Each row splits an entry where a redraw could spoil it. If the form were drawn from a parsed
// number, "12." would become 12, and the 5 would make it 125 instead of 12.5. Likewise, a trimmed
// "Mill " would end as MillLane.
test.each([
  ['a decimal', 'annual_revenue', '[name=annual_revenue]', '12.', '5', '12.5'],
  ['a word', 'name', '[name=name]', 'Mill ', 'Lane', 'Mill Lane'],
  ['an emptied text', 'website', '[name=website]', '', 'a.io', 'a.io'],
  [
    'the second address',
    'email',
    '.input-email:last',
    'b@',
    'x.de',
    [{ email_address: 'a@x.de' }, { email_address: 'b@x.de' }],
  ],
])(
  '%s goes on where it was when the form is drawn again',
  async (_what, name, input, begun, rest, entered) => {
    await startWithServer('dropdowns');
    const email = [{ email_address: 'a@x.de', primary_address: true }, { email_address: 'b@y.de' }];
    const values = { name: 'Mill', annual_revenue: '100', website: 'b.io', email };
    const id = await create('Accounts', values);
    const { form, record } = await openForm(`Accounts/${id}/edit`);
    // Selecting the content makes the first insertion replace the stored value instead of adding
    // to it.
    form.$(input).trigger('focus').trigger('select');
    document.execCommand('insertText', false, begun);
    form.render();
    document.execCommand('insertText', false, rest);
    form.endTyping();
    expect(record.toJSON()).toMatchObject({ [name]: entered });
  },
);

// An empty list of stages leaves the form as it is, and the names in the last column are drawn
// again one by one, so "name" given twice is drawn twice.
test.each([
  ['changes the form', ['include']],
  ['draws the next field again', [], ['name']],
  ['does both', ['include'], ['name', 'name']],
])('the user goes on in the next field also if the value of the last one %s', async (...row) => {
  const [, stages, redrawn = []] = row;
  await startWithServer('dropdowns');
  const meta = { panels: [{ fields: ['name', 'probability'] }] };
  const commit_stage = Object.fromEntries(stages.map((stage) => [stage, { meta }]));
  Object.assign(app.metadata, { getDropdownViews: () => ({ commit_stage }) });
  const deal = { name: 'Ovens', account_id: 'account-1', date_closed: '2027-03-01' };
  const { form, record } = await openForm(`Opportunities/${await create('Opportunities', deal)}/edit`);
  record.on('change:probability', () => redrawn.forEach((name) => void form.getField(name)?.render()));
  form.$('[name=probability]').trigger('focus').trigger('select');
  document.execCommand('insertText', false, '90');
  // Moving the focus ends the entry in probability. The form or the name field is thus redrawn in
  // the middle of the move, and the focus must still arrive in the name.
  form.$('[name=name]').get(0)?.focus();
  document.execCommand('insertText', false, ', or later');
  form.endTyping();
  expect(form.getField('amount') === undefined).toBe(stages.length > 0);
  expect(record.get('name')).toBe('Ovens, or later');
});
