/*
 * Sends raw answers through the fake network and compares what callers receive with the form that
 * tidyAnswer gives them. A test starts the app, makes a call and keeps its promise, then answers
 * the request and awaits the result. The call comes first because network.last throws if no
 * request matches.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../test-app';
import { app } from '../app';

test('flags, ids and offsets have one form, however the server writes them', async () => {
  const network = startApp();
  const answer = app.api.callAsync('read', app.api.buildURL('Quotes'));
  // The place of a member matters as much as its name. The outer total belongs to no module, so
  // '3' becomes 3, while total in the quote is a field and '12' stays text. The records turn into
  // [null, quote], and then the null is dropped.
  await network.last('Quotes').answer({
    next_offset: '-1',
    total: '3',
    // A list with gaps.
    records: {
      0: null,
      1: {
        _module: 'Quotes',
        id: 7,
        name: '0',
        total: '12',
        quote_num: 3,
        assigned_user_id: 2,
        opportunity_id: 0,
        shipping_account_id: '5',
        deleted: '0',
        my_favorite: '1',
        quote_stage: '0',
        bundles: {
          next_offset: { product_bundles: '-1' },
          records: [{ _module: 'ProductBundles', _link: 'product_bundles', id: 8, default_group: 'false' }],
        },
        shipping_contact: {
          _module: 'Contacts',
          email: { 2: { email_address: 'a@b.example', opt_out: '0', primary_address: '1' } },
        },
        assigned_user_link: { id: 2, name: '1' },
        product_bundles: { records: null },
        // Some servers don't name the module of a record.
        billing_contact: { deleted: '0', primary_address_street: '1' },
        _acl: { fields: { email: { write: 'no' }, tag: {} } },
      },
    },
  });
  // The empty tag object would pass as a list with gaps, but _acl.fields names no module, so there
  // only records and module_list can become lists. In billing_contact, deleted matches the flag
  // pattern, whereas primary_address_street is longer than primary_address and stays '1'.
  expect(await answer).toEqual({
    next_offset: -1,
    total: 3,
    records: [
      {
        _module: 'Quotes',
        id: '7',
        name: '0',
        total: '12',
        quote_num: 3,
        assigned_user_id: '2',
        opportunity_id: '',
        shipping_account_id: '5',
        deleted: false,
        my_favorite: true,
        quote_stage: '0',
        bundles: {
          next_offset: { product_bundles: -1 },
          records: [{ _module: 'ProductBundles', _link: 'product_bundles', id: '8', default_group: false }],
        },
        shipping_contact: {
          _module: 'Contacts',
          email: [{ email_address: 'a@b.example', opt_out: false, primary_address: true }],
        },
        assigned_user_link: { id: '2', name: '1' },
        product_bundles: { records: [] },
        billing_contact: { deleted: false, primary_address_street: '1' },
        _acl: { fields: { email: { write: 'no' }, tag: {} } },
      },
    ],
  });
});

test('the definition of a filter keeps its values as they were entered', async () => {
  const network = startApp();
  const answer = app.api.callAsync('read', app.api.buildURL('Filters'));
  const filter_definition = [{ is_open: '1', opportunity_id: { $equals: 5 } }];
  const filter = { filter_definition, filter_template: structuredClone(filter_definition) };
  await network.last('Filters').answer({ records: [structuredClone({ id: 7, ...filter })] });
  // The id shows that the record was tidied, while both filter members were skipped with all they
  // contain. Otherwise is_open would match the flag pattern and '1' would become true.
  expect(await answer).toEqual({ records: [{ id: '7', ...filter }] });
});

test('the newer record of a conflict has this form, too', async () => {
  const network = startApp();
  const save = app.api.callAsync('update', app.api.buildURL('Quotes', 'update', { id: '7' }), {});
  const record = { _module: 'Quotes', id: 7, deleted: '0' };
  // Attached before the answer arrives: the promise rejects while the test still waits for
  // answer(), and a rejection without a handler would fail the run.
  const refused = expect(save).rejects.toMatchObject({ newerRecord: { id: '7', deleted: false } });
  await network.last('Quotes').answer({ error: 'edit_conflict', record }, 409);
  await refused;
});

test('a user can sign in whose id is a number and whose modules are a list with gaps', async () => {
  const network = startApp();
  const loaded = new Promise((resolve) => app.user.load(resolve));
  // Object.values returns keys that are whole numbers in ascending order, so 2 and 5 give Contacts
  // before Accounts.
  const module_list = { 2: 'Contacts', 5: 'Accounts' };
  await network.answer('/me', { current_user: { id: 2, module_list, cookie_consent: '1' } });
  expect(await loaded).toBeUndefined();
  expect(app.user.id).toBe('2');
  expect(app.metadata.getModuleNames({ filter: 'display_tab' })).toEqual(['Contacts', 'Accounts']);
});
