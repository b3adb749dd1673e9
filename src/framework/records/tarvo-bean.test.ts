/*
 * Checks how records are copied, converted between currencies, protected from unlinking and
 * deletion, and updated by uploads. Each test creates its records through `app.data` after
 * `setUpApp` has run. Tests that need other fields in a module first change the metadata, then
 * call `declareModels`, and only then create the records. Uploads are answered by hand through
 * `lastRequest`, so a test controls both the result and its moment.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { lastRequest, setUpApp } from './test-app';

beforeEach(setUpApp);

test('a copy leaves out what belongs to the original, and gets its own related records', () => {
  const source = app.data.createBean('Accounts', {
    id: 'a1',
    name: 'Lime',
    email1: 'hi@lime.example',
    email_opt_out: '1',
    date_modified: 'monday',
    logo: 'lime.png',
    people: { records: [{ id: 'c1', _module: 'Contacts', _link: 'contacts', name: 'Mia' }] },
  });
  const copy = app.data.createBean('Accounts');
  copy.copy(source);
  const { people, ...values } = copy.getSnapshot();
  // A new account starts with the status 'New' and 1 employee. The source has neither, so the copy
  // has them emptied instead of keeping the defaults.
  expect(values).toEqual({ name: 'Lime', status: '', employees: '' });
  // The person loses the id 'c1' and the module, but keeps the link, so the entry no longer points
  // to the original's contact.
  expect(people).toEqual([{ _link: 'contacts', name: 'Mia' }]);
  expect(copy.isCopy()).toBe(true);
  expect(copy.getRelatedCollection('contacts').hasDelta()).toBe(false);
});

test('a copy lacks what the original lacks, except that some choices cannot be empty', () => {
  const fields = {
    is_open: { name: 'is_open', type: 'bool', default: true },
    is_new: { name: 'is_new', type: 'bool', default: true },
    rank: { name: 'rank', type: 'enum', options: 'ranks', default: 'low' },
    kind: { name: 'kind', type: 'enum', options: 'kinds', default: 'a' },
    languages: { name: 'languages', type: 'multienum', options: 'ranks', default: ['low'] },
  };
  app.metadata.getModules().Cases = { fields };
  // Only `kinds` has an empty choice. That's why the empty `rank` falls back to its default 'low',
  // while the empty `kind` stays empty.
  const lists: Record<string, Record<string, string>> = { ranks: { low: 'Low' }, kinds: { '': '', a: 'A' } };
  app.lang.getAppListStrings = (name) => lists[name] ?? {};
  app.data.declareModels();
  const copy = app.data.createBean('Cases');
  const original = { id: 'c1', is_open: '', is_new: null, rank: '', kind: '', languages: '' };
  copy.copy(app.data.createBean('Cases', original));
  // Both an empty string and null turn a checkbox off, although its default is on. The empty
  // `languages` become an empty list, even though `ranks` has no empty choice.
  expect(copy.attributes).toEqual({ is_open: false, is_new: false, rank: 'low', kind: '', languages: [] });
});

test('a record that takes values from one of another module keeps its defaults', () => {
  const account = app.data.createBean('Accounts');
  account.copy(app.data.createBean('Contacts', { name: 'Mia' }));
  // Unlike in a copy within one module, fields that the source lacks aren't emptied here.
  expect(account.getSnapshot()).toEqual({ name: 'Mia', status: 'New', employees: 1 });
});

test.each([
  ['MIV', 90],
  ['GOLB', undefined],
])('whether a copied opportunity keeps its amount depends on the edition: %s', (flavor, amount) => {
  app.metadata.getServerInfo = () => ({ version: '7.1', flavor });
  app.metadata.getModules().Opportunities = { fields: { amount: { name: 'amount' } } };
  app.data.declareModels();
  const copy = app.data.createBean('Opportunities');
  copy.copy(app.data.createBean('Opportunities', { amount: 90 }));
  expect(copy.get('amount')).toBe(amount);
});

test.each([
  ['Converted', undefined],
  ['Qualified', 'Qualified'],
])('the copy of a lead that is %s has the status %s', (status, copied) => {
  const names = ['name', 'status', 'contact_id'];
  app.metadata.getModules().Leads = { fields: Object.fromEntries(names.map((name) => [name, { name }])) };
  app.data.declareModels();
  const copy = app.data.createBean('Leads');
  copy.copy(app.data.createBean('Leads', { name: 'Mia', status, contact_id: 'c1' }));
  // The contact is left out in both cases, the status only for 'Converted'. Spreading an undefined
  // `copied` adds nothing, so no status is expected then.
  expect(copy.attributes).toEqual({ name: 'Mia', ...(copied && { status: copied }) });
});

test('amounts are converted when the currency of the record changes', () => {
  // Returns a text instead of a number, so that the result shows which amounts were converted, and
  // between which currencies.
  const convertAmount = (amount: number, from: string, to: string) => `${amount} ${from}>${to}`;
  Object.assign(app, { currency: { convertAmount } });
  const values = { currency_id: 'eur', base_rate: 1, amount: 5, tax: 1, fee: 2 };
  const record = app.data.createBean('Contacts', values);
  record.fields = {
    amount: { name: 'amount', type: 'currency' },
    tax: { name: 'tax', type: 'currency' },
    fee: { name: 'fee', type: 'currency', is_base_currency: true },
  };
  const heard: string[] = [];
  record.on('all', (name: string) => heard.push(name));
  record.changeCurrencyId('usd', { silentField: 'tax' });
  expect(record.attributes).toEqual({ currency_id: 'usd', amount: '5 eur>usd', tax: '1 eur>usd', fee: 2 });
  // The listener hears every event, so what's missing counts too: `tax` is converted silently,
  // `fee` stays 2 because it's in the base currency, and `base_rate` disappears without an event.
  expect(heard).toEqual(['change:amount', 'change:currency_id']);
});

test('an amount has its number again when the record returns to its currency, unless it was changed', () => {
  const rates = new Map(Object.entries({ eur: 1, gbp: 0.8, sek: 11 }));
  // Rounding makes a conversion lose precision, which the test relies on: 100 sek are 9.09 eur and
  // become 9.
  const convertAmount = (amount: number, from: string, to: string) =>
    Math.round((amount / Number(rates.get(from))) * Number(rates.get(to)));
  Object.assign(app, { currency: { convertAmount } });
  const record = app.data.createBean('Contacts', { currency_id: 'sek', amount: 100 });
  record.fields = { amount: { name: 'amount', type: 'currency' } };
  const change = (currency: string) => {
    record.changeCurrencyId(currency);
    return record.get('amount');
  };
  // Converting 7 gbp back would give 96.25, so 96 sek. The expected 100 proves that the original
  // number is restored instead.
  expect(['eur', 'gbp', 'sek', 'eur'].map(change)).toEqual([9, 7, 100, 9]);
  record.set('amount', 10);
  // The amount entered in eur replaces the remembered one: 10 eur are 110 sek, and returning gives
  // 10 again.
  expect(['sek', 'eur'].map(change)).toEqual([110, 10]);
  change('sek');
  // With the new rate, 110 sek would be 5.5 eur, rounded to 6. The record still returns to 10, so
  // the number is remembered and not calculated.
  rates.set('sek', 20);
  expect(change('eur')).toBe(10);
});

// The first two rows differ only in the type of the link: the same field prevents unlinking unless
// the link is many-to-many. The last two show that `via_parent_id` turns an allowed case into a
// refused one.
test.each([
  [{ relationship_type: 'many-to-many' }, [{ name: 'assigned_user_id' }], true],
  [{}, [{ name: 'assigned_user_id' }], false],
  [{ via_parent_id: true, relationship_role_column: 'assigned_user_id' }, [], false],
  [{ relationship_role_column: 'assigned_user_id' }, [], true],
])('with the link %j and the fields %j a record can be unlinked: %s', (link, fields, isAllowed) => {
  expect(app.data.createBean('Accounts', { id: 'a1' }).hasUnlinkAccess(fields, link)).toBe(isAllowed);
});

test('closed deals can’t be deleted', () => {
  const record = app.data.createBean('Accounts', { id: 'a1', sales_stage: 'Prospecting' });
  expect(record.hasDeleteAccess()).toBe(true);
  expect(record.set('closed_revenue_line_items', 2).hasDeleteAccess()).toBe(false);
  // The count goes back to 0, so that only the stage can be the reason for the refusal.
  record.set({ closed_revenue_line_items: 0, sales_stage: 'Closed Won' });
  expect(record.hasDeleteAccess()).toBe(false);
});

test('returns the parts of addresses, with the label of their group', () => {
  const record = app.data.createBean('Accounts', { billing_contact_address_city_c: 'Bonn' });
  const street = { name: 'billing_contact_address_street_c' };
  const city = { name: 'billing_contact_address_city_c' };
  expect(record.getAddresses({ billing_contact_address_c: [street, city], other: [street] })).toEqual([
    { LBL_BILLING_CONTACT_ADDRESS: { city: 'Bonn' } },
  ]);
});

test('an e-mail address can be used if it is valid and has not opted out', () => {
  const record = app.data.createBean('Accounts', { email: [{ opt_out: true }, { invalid_email: '1' }] });
  expect(record.hasActiveEmail([{ name: 'email' }])).toBe(false);
  // The flags can be booleans or strings. '0' must count as not set, although it's a truthy string
  // in JavaScript.
  record.set('email', [{ opt_out: '0', invalid_email: false }]);
  expect(record.hasActiveEmail([{ name: 'email' }])).toBe(true);
});

test('an uploaded file changes its field and the date of the record, and a refused one is an error', () => {
  const record = app.data.createBean('Accounts', { id: 'a1' });
  const [success, error] = [vi.fn(), vi.fn()];
  const upload = () =>
    record.uploadFile('logo', { fieldName: 'logo', fileData: { binary: '' } }, { success, error });
  upload();
  expect(lastRequest()).toMatchObject({ line: 'create Accounts/a1/file/logo', options: { iframe: false } });
  // The field takes only the name of the file, while the values under `record` go to the record
  // itself.
  lastRequest().answer({ logo: { name: 'lime.png' }, record: { date_modified: 'today' } });
  expect(record.attributes).toMatchObject({ logo: 'lime.png', date_modified: 'today' });
  upload();
  // The request itself succeeds here, but an answer with `xhr` counts as a refusal. Its message is
  // also expected as `responseText`, and `success` keeps its single call from the first upload.
  lastRequest().answer({ xhr: { message: 'Not a picture' } });
  expect(success).toHaveBeenCalledOnce();
  const refusal = { message: 'Not a picture', responseText: 'Not a picture', isFileUploadError: true };
  expect(error).toHaveBeenLastCalledWith(expect.objectContaining(refusal));
  upload();
  lastRequest().fail(500);
  // A failed request carries the same mark as a refused file, so callers can recognize both in one
  // way.
  expect(error).toHaveBeenLastCalledWith(expect.objectContaining({ isFileUploadError: true }));
});
