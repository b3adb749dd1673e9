/*
 * Lets the sample server refuse a save and checks which messages the user gets. The tests open a
 * form, change it and post a description of the refusal to the server's list of faults before they
 * save. The description names the method, path, status and body, and `times: 1` uses it up with
 * one request, so a further save can succeed. The expected alert starts with a general text,
 * followed by the reason if there is one.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import quotes from '../quotes';
import { QuoteLineItems } from '../quotes/quote-line-items';
import { openForm, startWithServer } from './test-server-form';

const INVALID = 'Record is invalid';
const OWN_TEXT = 'Invalid recurrence settings';

test.each([
  ['the text for it', 'Quotes/*', 'Recurrence rules do not result in an event', OWN_TEXT],
  ["the server's text, if there is no other", 'Quotes/*', 'It is locked', 'It is locked'],
  ['a general text, if the server says nothing', 'Quotes/*', '', undefined],
  [
    "a text, if it is about a line item's field",
    'Products/*',
    'Invalid value for name',
    'Invalid value for name',
  ],
  [
    'the label of that field',
    'Products/*',
    'Invalid value for discount_price',
    'Invalid value for Unit price',
  ],
])('the user learns once why a save was refused, with %s', async (_text, path, error_message, reason) => {
  await startWithServer('refusals', quotes);
  const { form, record } = await openForm('Quotes/quote-1/edit');
  record.set('name', 'Ovens');
  if (form.parts instanceof QuoteLineItems) form.parts.products[0]?.set('quantity', 7);
  const refusal = { method: 'PUT', path, times: 1, status: 422, body: { error: 'refused', error_message } };
  const body = JSON.stringify(refusal);
  await fetch('/_servers/refusals/_sample/faults', { method: 'POST', body });
  const listAlerts = () => [...app.alert.getAll().values()].map(({ options }) => options.messages);
  expect(await form.save()).toMatchObject({ result: 'error' });
  // Compares the whole list of alerts, so a second alert about the same refusal would fail here.
  expect(listAlerts()).toEqual([reason ? [INVALID, reason] : [INVALID]]);
  expect(document.querySelector('.field.error')).toBeNull();
  // The app's own text stays until the user has read it.
  const isOwnText = reason === OWN_TEXT;
  expect([...app.alert.getAll().values()].map(({ options }) => options.autoClose)).toEqual([!isOwnText]);
  // The refusal is used up, so this save succeeds, and its alert has to replace the one about the
  // refusal.
  await form.save();
  expect(listAlerts()).toEqual([['Saved']]);
});

test('the user learns which value of a line item a new quote lacks', async () => {
  await startWithServer('refusals', quotes);
  const { form, record } = await openForm('Quotes/create');
  record.set({ name: 'Ovens', billing_account_id: 'account-1', billing_account_name: 'Bakery' });
  const { parts } = form;
  if (parts instanceof QuoteLineItems)
    parts.addItem(parts.ensureDefaultGroup(), 'products').set({ name: 'Oven', discount_price: 5 });
  // The server refuses the request for the quote, but the field it names belongs to the line item,
  // so the expected text says where to look.
  const body = { error: 'missing_parameter', error_message: 'Missing value for revenuelineitem_id' };
  const refusal = { method: 'POST', path: 'Quotes', times: 1, status: 422, body };
  await fetch('/_servers/refusals/_sample/faults', { method: 'POST', body: JSON.stringify(refusal) });
  expect(await form.save()).toMatchObject({ result: 'error' });
  const [alert] = app.alert.getAll().values();
  expect(alert?.options.messages).toEqual([INVALID, 'Line item: This field is required.']);
});

test.each([422, 403])(
  'the user learns why a save was refused with %i if a rule hides the field',
  async (status) => {
    await startWithServer('refusals');
    const { form, record } = await openForm('RevenueLineItems/line-item-1/edit');
    // With `service` off, the form doesn't show the duration unit. The message has to name the
    // field itself, as there is no field on the screen to point to.
    record.set({ next_step: 'Call', service: false });
    const body = { error: 'missing_parameter', error_message: 'Missing value for service_duration_unit' };
    const refusal = { method: 'PUT', path: 'RevenueLineItems/*', times: 1, status, body };
    const address = '/_servers/refusals/_sample/faults';
    await fetch(address, { method: 'POST', body: JSON.stringify(refusal) });
    expect(await form.save()).toMatchObject({ result: 'error' });
    const [alert] = app.alert.getAll().values();
    expect(alert?.options.messages).toEqual([INVALID, expect.stringContaining('Unit: ')]);
  },
);
