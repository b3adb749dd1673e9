/*
 * Opens forms and records in the browser against a test server and checks what users with limited
 * rights can change, send and store. `beforeEach` starts the server and keeps its `network`, which
 * the tests use to provoke a failure or to read the last request. Each test then passes an access
 * map to `continueWithRights` before it opens the form or record in question, and compares the
 * save result, the request body, the stored record or the page. Work that the limits must not
 * affect, such as creating a case, comes before that call. Changes by a colleague are made between
 * opening and saving where a form has to cope with outdated data.
 */
import { pick } from 'lodash-es';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { canChangeCurrency } from '../../fields/currency/choose-currency';
import { RelateField } from '../../fields/relate/relate-field';
import type { AccessMap } from '../../framework/access/access-map';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { OfflineBean } from '../../offline/offline-records';
import { TarvoView } from '../../ui/tarvo-view';
import { createRecord } from '../action-buttons/create-record';
import { canDuplicate } from '../actions/conditions';
import { canBeQuoted, convertToQuote } from '../actions/convert-records';
import { duplicateRecord } from '../actions/duplicate-record';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';
import { QuoteLineItems } from '../quotes/quote-line-items';
import { TestDevice } from './simulation/test-device';
import {
  continueWithRights,
  create,
  openForm,
  read,
  sendAsColleague,
  startWithServer,
  waitForForm,
} from './test-server-form';

/*
 * What a form checks, sends and shows, depending on the user's rights.
 */

let network: FaultyNetwork;

beforeEach(async () => {
  network = await startWithServer('roles', opportunityForm, quotes);
});

/**
 * Says nothing about reading, so a field with these rights can still be shown. `hidden` adds the
 * missing part.
 */
const closed = { write: 'no', create: 'no' };
const hidden = { ...closed, read: 'no' };
const account = { account_id: 'account-1', account_name: 'Harbour Bakery' };

/** Only the server knows the formula. */
const calculated = { required: true, calculated: true, enforced: true };

interface Role {
  rights: AccessMap;
  /** Changes to the definitions of fields, by name. */
  fields?: Record<string, Partial<FieldDefinition>>;
  /** The values that the user enters in a new case, or in an existing one of an account. */
  entered: Attributes;
  /**
   * Without it the test first creates a case that already belongs to `account-1`, so the account
   * needs no entry.
   */
  isNew?: boolean;
  /** Names of the fields that are marked as wrong. */
  refused?: string[];
  /** These fields can't be changed in the form, and aren't sent. */
  closed?: string[];
}

/**
 * The keys complete the test title. The first three roles enter the same name and no account, but
 * only the first is refused: a required field that the user can't fill in must not block the save.
 */
const roles: Record<string, Role> = {
  'may do everything': { rights: {}, isNew: true, entered: { name: 'Cold oven' }, refused: ['account_name'] },
  'may not see accounts': {
    rights: { Accounts: { access: 'no' } },
    isNew: true,
    entered: { name: 'Cold oven' },
    closed: ['account_name'],
  },
  'may not choose the account of a case': {
    rights: { Cases: { fields: { account_name: closed, account_id: closed } } },
    isNew: true,
    entered: { name: 'Cold oven' },
    closed: ['account_name'],
  },
  'waits for a value that the server calculates': {
    rights: {},
    fields: { resolution: calculated },
    isNew: true,
    entered: { name: 'Cold oven', ...account },
    closed: ['resolution'],
  },
  'may not change a required field that is empty': {
    rights: { Cases: { fields: { resolution: closed } } },
    fields: { resolution: { required: true } },
    entered: { name: 'Cold oven' },
    closed: ['resolution'],
  },
};

test.each(Object.entries(roles))(
  'a user who %s can save a case with what they may enter',
  async (_who, role) => {
    // `closed` is renamed because the module already has a constant of that name, which holds
    // rights and not field names.
    const { rights, fields = {}, entered, isNew, refused = [], closed: locked = [] } = role;
    // The case is created before the rights change, so the role's limits don't apply to it.
    const id = isNew ? undefined : await create('Cases', { name: 'Oven', account_id: 'account-1' });
    await continueWithRights(rights, network);
    // The definitions are changed after the new rights are in place and before the form opens, so
    // the form already meets them when it is built.
    for (const [name, changes] of Object.entries(fields)) {
      Object.assign(app.metadata.getField({ module: 'Cases', name }) ?? {}, changes);
    }
    const { form, record } = await openForm(id ? `Cases/${id}/edit` : 'Cases/create');
    form.unsaved?.begin();
    record.set(entered);
    // A field counts as open when the form has given it the `edit` template. None of the locked
    // names may be among these.
    const open = form.displayFields.filter(({ name = '' }) => form.getField(name)?.tplName === 'edit');
    expect(open.filter(({ name = '' }) => locked.includes(name))).toEqual([]);
    const { result } = await form.save();
    expect(result).toBe(refused.length ? 'invalid' : 'saved');
    // The filter keeps the names that show no error, so an empty list proves that each expected
    // field is marked.
    expect(refused.filter((name) => !form.getField(name)?.el.querySelector('.error'))).toEqual([]);
    if (!refused.length) expect(network.lastBody).toMatchObject(entered);
    // `pick` leaves out keys that the body doesn't have. An empty object therefore means that no
    // locked field was sent, not even with an empty value.
    expect(pick(network.lastBody, locked)).toEqual({});
  },
);

// The new contact could be created, but its picture can't be added. The save must end as
// `invalid`, with the reason at the picture field, and not fail halfway. Clearing the file is
// enough to make the same form savable.
test('a user who may create contacts but not edit them is told before the save that they get no picture', async () => {
  await continueWithRights({ Contacts: { edit: 'no' } }, network);
  const { form, record } = await openForm('Contacts/create');
  record.set('last_name', 'Lee');
  const file = { fieldName: 'picture', fileData: { name: 'lee.png', binary: new Blob(['lee']) } };
  form._onFileFieldChange({ name: 'picture' }, file, 'prepared');
  expect((await form.save()).result).toBe('invalid');
  expect(form.getField('picture')?.$el.text()).toContain("You don't have permission to add files");
  form._onFileFieldClear({ name: 'picture' });
  expect((await form.save()).result).toBe('saved');
});

// The contact belongs to `user-teresa` once it is saved, so the right to edit only one's own
// records no longer covers it. The picture has to arrive nevertheless, even when the first attempt
// fails and the user saves the same form again.
test('a user who may only edit their own records can create a contact with a picture for a colleague', async () => {
  await continueWithRights({ Contacts: { edit: 'owner' } }, network);
  const { form, record } = await openForm('Contacts/create');
  record.set({ last_name: 'Lee', assigned_user_id: 'user-teresa', assigned_user_name: 'Teresa Lopes' });
  const file = { fieldName: 'picture', fileData: { name: 'lee.png', binary: new Blob(['lee']) } };
  form._onFileFieldChange({ name: 'picture' }, file, 'prepared');
  network.failWrite('refused', 1);
  expect((await form.save()).result).toBe('error');
  expect((await form.save()).result).toBe('saved');
  const stored = await read(`Contacts/${record.id}`);
  // The name of the stored picture is not known here, so any text that isn't empty will do.
  expect(stored).toMatchObject({ assigned_user_id: 'user-teresa', picture: expect.stringMatching(/./) });
});

test.each(['Opportunities/opportunity-1', 'Quotes/quote-1'])(
  'a user who may not edit %s sees its values in a closed form',
  async (address) => {
    await continueWithRights({ Opportunities: { edit: 'no' }, Quotes: { edit: 'no' } }, network);
    const { record } = await openForm(`${address}/edit`);
    // Looked up again at each poll, because the closed form may appear only after `openForm` has
    // returned.
    const getText = () => document.querySelector('.box__edit_readonly')?.textContent;
    await expect.poll(getText).toContain(record.get('name'));
    expect(document.querySelectorAll('.tab')).toHaveLength(0);
  },
);

test('a quote is closed with its line items when a colleague takes it over, and the user can copy their texts', async () => {
  app.alert.init();
  // With the right `owner` the form is only open for the user's own quotes, so the quote goes to
  // `user-sally` first. The later change to `user-max` takes that right away while the form is
  // open.
  await sendAsColleague('PUT', 'Quotes/quote-1', { assigned_user_id: 'user-sally' });
  await continueWithRights({ Quotes: { edit: 'owner' } }, network);
  const { form } = await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  const { parts } = form;
  if (!(parts instanceof QuoteLineItems)) throw new Error('The quote has no line items.');
  const [group] = parts.groups;
  // Relies on the first group starting with a product, followed by a comment. Without a group both
  // are undefined and the changes below are skipped.
  const [oven, comment] = group ? parts.getItems(group) : [];
  // This number is a change as well, but it isn't among the texts expected in the alert. Only the
  // comment and the added product are listed there.
  oven?.set('quantity', 7);
  comment?.set('description', 'Fits in');
  if (group) parts.addItem(group, 'products').set({ name: 'Table', discount_price: 100 });
  await sendAsColleague('PUT', 'Quotes/quote-1', { assigned_user_id: 'user-max' });
  await form.save();
  // Collects the tabs and the visible tab contents together. If the form's own element is the only
  // match, the tabs are gone and the line items are no longer shown.
  const shown = [...document.querySelectorAll('.tab, .tabs__container > :not(.hide-tab)')];
  expect(shown).toEqual([form.el]);
  const texts = Array.from(document.querySelectorAll('.alert li'), ({ textContent }) => textContent);
  expect(texts).toEqual([
    'Comment: Fits in',
    expect.stringMatching(/^Quoted item: What is offered: Table, Unit price: .*100/),
  ]);
});

// A new currency changes the amounts too, so a single amount that is closed or hidden is enough to
// lock the choice, just like a closed `currency_id`.
test.each([
  ['may change all amounts', {}, true],
  ['may not change one of the amounts', { best_case: closed }, false],
  ['may not see one of the amounts', { best_case: hidden }, false],
  ['may not change the currency', { currency_id: closed }, false],
])('whether a user can change the currency of a deal, who %s', async (_who, fields, isOpen) => {
  await continueWithRights({ Opportunities: { fields } }, network);
  const { form } = await openForm('Opportunities/opportunity-7/edit');
  // The currency is chosen in a select inside the amount field, not in a field of its own.
  const getCurrency = () => form.getField('worst_case')?.$('select');
  await expect.poll(() => getCurrency()?.prop('disabled')).toBe(!isOpen);
  if (!isOpen) return;
  getCurrency()?.val('gbp').trigger('change');
  await form.save();
  // The test never enters `best_case`, yet it must be sent along with the currency, as text with
  // six decimals.
  expect(network.lastBody).toMatchObject({ currency_id: 'gbp', best_case: '26114.760000' });
});

test('a deal keeps its currency when its user loses an amount before saving another currency', async () => {
  await continueWithRights({}, network);
  const address = 'Opportunities/opportunity-7/edit';
  const { form, record: before } = await openForm(address);
  form.unsaved?.begin();
  before.set('next_step', 'Call');
  await expect.poll(() => form.getField('worst_case')?.$('select').prop('disabled')).toBe(false);
  form.getField('worst_case')?.$('select').val('gbp').trigger('change');
  // Makes sure that the unsaved currency was really in the record before the rights change.
  // Otherwise the last check would prove nothing.
  expect(before.get('currency_id')).toBe('gbp');
  await continueWithRights({ Opportunities: { fields: { best_case: hidden } } }, network);
  // The app opens all screens again with new rights.
  app.controller.clean({ disposeAll: true });
  const { form: next, record } = await openForm(address);
  // Nothing has been saved yet, so this value can only come from the unsaved changes of the first
  // form. Waiting for it ensures that they are back before the save.
  await expect.poll(() => record.get('next_step')).toBe('Call');
  await next.save();
  // `toEqual` compares the whole body. The restored text is sent, but neither `gbp` nor any amount
  // may be in it, since the user can no longer see all the amounts.
  expect(network.lastBody).toEqual({ id: 'opportunity-7', next_step: 'Call' });
});

/**
 * Rights within one module, which the tests put under a module's name. The first two hide a field,
 * the other two leave it readable but closed.
 */
const noPrices = { fields: { discount_price: hidden } };
const noEstimate = { fields: { best_case: hidden } };
const noCurrency = { fields: { currency_id: closed } };
const noDiscount = { fields: { discount_amount: closed } };

// The same rights can lead to different answers. `noCurrency` allows the copy of a line item in
// euros but not of one in francs, and `noPrices` allows the copy of a revenue line item, whose
// total stays visible, but not of a purchased one.
test.each([
  ['may do everything', 'Quotes/quote-1', {}, true],
  ['may not see prices', 'Quotes/quote-1', { Products: noPrices }, false],
  ['may not enter prices', 'Quotes/quote-1', { Products: { fields: { discount_price: closed } } }, false],
  ['may not see line items', 'Quotes/quote-1', { Products: { access: 'no' } }, false],
  ['may not add line items', 'Quotes/quote-1', { Products: { create: 'no' } }, false],
  ['may not see prices', 'PurchasedLineItems/purchased-item-1', { PurchasedLineItems: noPrices }, false],
  ['may see totals', 'RevenueLineItems/line-item-1', { RevenueLineItems: noPrices }, true],
  ['may not see an estimate', 'Opportunities/opportunity-1', { Opportunities: noEstimate }, true],
  ['may not choose euros', 'RevenueLineItems/line-item-10', { RevenueLineItems: noCurrency }, true],
  ['may not choose francs', 'RevenueLineItems/line-item-15', { RevenueLineItems: noCurrency }, false],
  ['may not see the tax', 'Quotes/quote-1', { Quotes: { fields: { taxrate_value: hidden } } }, false],
  ['may not choose pounds', 'Quotes/quote-2', { Quotes: noCurrency }, false],
  ['may not choose the currency of prices', 'Quotes/quote-2', { Products: noCurrency }, false],
  ['may not enter a discount', 'RevenueLineItems/line-item-10', { RevenueLineItems: noDiscount }, false],
])('whether a user who %s can copy %s', async (_who, address, rights, isOffered) => {
  await continueWithRights(rights, network);
  app.controller.navigate(address);
  // Asked again at each poll, because there may be no record layout yet right after the
  // navigation.
  const find = () => app.controller.layoutManager.getRecordLayout()?.model;
  await expect.poll(() => find()?.dataFetched).toBe(true);
  const original = find();
  if (!original) throw new Error('There is no record.');
  expect(canDuplicate({}, original)).toBe(isOffered);
  // The menu may have been opened before the record was loaded.
  duplicateRecord({}, original);
  // The action checks the rights itself and doesn't rely on the menu: it opens a form with a copy,
  // or shows the alert `copy_refused`.
  if (isOffered) expect((await waitForForm()).record.isCopy()).toBe(true);
  else await expect.poll(() => app.alert.get('copy_refused')).toBeDefined();
});

const currency = { fieldName: 'currency_id', parentFieldName: 'currency_id' };

// The last value is the expected error message, or undefined if the button works. Both limits
// apply in all three cases: the copy fails because of the prices, the deal because of the currency
// it takes from the quote, and the note needs neither.
test.each([
  ['a copy', { module: 'Quotes', copyFromParent: true }, "You don't have permission to do this."],
  ['a note', { module: 'Notes', copyFromParent: true }, undefined],
  [
    'a deal in pounds',
    { module: 'Opportunities', parentAttributes: [currency] },
    "You don't have permission to do this.",
  ],
])(
  'whether a button creates %s from a quote for a user who may not see prices or choose currencies',
  async (_what, properties, refusal) => {
    await continueWithRights({ Products: noPrices, Opportunities: noCurrency }, network);
    app.controller.navigate('Quotes/quote-2');
    const getView = () => app.controller.layoutManager.getRecordLayout()?.getMainView();
    await expect.poll(() => getView()?.model?.dataFetched).toBe(true);
    // The view is fetched after the wait, so that its model is loaded when the button's action
    // reads from it.
    const view = getView();
    if (!(view instanceof TarvoView) || !view.model) throw new Error('There is no record.');
    // A rejected promise becomes its message, so refusals and successes can be compared with the
    // same `expect`.
    const failure = await createRecord(
      { ...properties, autoCreate: true },
      { model: view.model, view },
    ).catch(({ message }) => message);
    expect(failure).toBe(refusal);
  },
);

test('a form that a button opens only shows what the user may enter in it', async () => {
  await continueWithRights(
    { Opportunities: { fields: { amount: closed, opportunity_type: closed } } },
    network,
  );
  app.controller.navigate('Opportunities/opportunity-30');
  await page.getByRole('button', { name: 'Follow-up deal' }).click();
  const { form, record } = await waitForForm();
  // `pick` only returns attributes that exist. The closed fields must be missing from the new
  // record, not just locked in the form.
  const shown = pick(record.attributes, 'name', 'amount', 'opportunity_type');
  expect(shown).toEqual({ name: 'Solar roof for the new building' });
  expect(await form.save()).toMatchObject({ result: 'saved' });
});

test('a user who may only edit their own records is not offered to win the deal of a colleague', async () => {
  await continueWithRights({ Opportunities: { edit: 'owner' } }, network);
  const { assigned_user_id } = await read('Opportunities/opportunity-30');
  // Guards the test data: if the deal belonged to `user-sally`, the missing button would need
  // another explanation.
  expect(assigned_user_id).not.toBe('user-sally');
  app.controller.navigate('Opportunities/opportunity-30');
  // Waits for a button that this user does get. `query()` below doesn't wait, so on a page that is
  // still loading it would find nothing and the test would pass for the wrong reason.
  await expect.element(page.getByRole('button', { name: 'Follow-up deal' })).toBeVisible();
  expect(page.getByRole('button', { name: 'Won' }).query()).toBeNull();
});

/**
 * Unlike `noPrices`, this also hides `likely_case`. As long as that total is readable, the item
 * can still be offered.
 */
const noCosts = { fields: { discount_price: hidden, likely_case: hidden } };
const noTeams = { fields: { team_name: closed, currency_id: closed } };

// The last value is the subtotal of the saved quote, or undefined if the item can't be quoted. It
// is 21240 in all the successful cases: limits that don't prevent the quote must not change its
// amount either.
test.each([
  ['may do everything', {}, 21240],
  ['may not add line items to quotes', { Products: { create: 'no' } }, undefined],
  ['may not link it to a quote', { RevenueLineItems: { edit: 'no' } }, undefined],
  ['may not enter their prices', { Products: noPrices }, undefined],
  ['may not enter their discounts', { Products: noDiscount }, undefined],
  ['may not enter what stays as it is', { Products: noTeams }, 21240],
  ['may not see what a deal costs', { RevenueLineItems: noCosts }, undefined],
  ['may only see its total', { RevenueLineItems: noPrices }, 21240],
  ['may not see its discount', { RevenueLineItems: { fields: { discount_amount: hidden } } }, undefined],
  ['may not see its quantity', { RevenueLineItems: { fields: { quantity: hidden } } }, undefined],
  ['may not see its currency', { RevenueLineItems: { fields: { currency_id: hidden } } }, undefined],
])('what a user who %s can offer for a line item of a deal', async (_who, rights, price) => {
  await continueWithRights(rights, network);
  // Fetched after the rights have changed, so that the item is loaded under the limits being
  // tested.
  const item = app.data.createBean('RevenueLineItems', { id: 'line-item-10' });
  await item.fetchAsync();
  expect(canBeQuoted({}, item)).toBe(price !== undefined);
  // Called even when `canBeQuoted` says no, because the action must then refuse by itself with an
  // alert.
  await convertToQuote({}, item);
  if (price === undefined) {
    expect(app.alert.get('invalid_rli_error')).toBeDefined();
    return;
  }
  const { form, record } = await waitForForm();
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Quotes/${record.id}`)).toMatchObject({ new_sub: price });
});

test.each([
  ['taken over', 'PUT', 'you may not link it'],
  ['deleted', 'DELETE', 'has since been deleted'],
])(
  'a quote is saved although a colleague has %s its revenue line item meanwhile',
  async (_what, method, reason) => {
    await continueWithRights({ RevenueLineItems: { edit: 'owner' } }, network);
    const path = 'RevenueLineItems/line-item-1';
    // The form gets the item as it was before the colleague's change, so it only learns about the
    // loss when it saves.
    const parentModel = app.data.createBean('RevenueLineItems', await read(path));
    const { form } = await openForm('Quotes/create', { convertOptions: { parentModel } });
    await sendAsColleague(method, path, { assigned_user_id: 'user-teresa' });
    expect((await form.save()).result).toBe('saved');
    // The quote itself is saved, and the user is told which item was lost and why. The key of the
    // alert ends with the item's id.
    expect(app.alert.get('lost_record_line-item-1')?.$el.text()).toContain(reason);
  },
);

test.each(['Quotes/create', 'Quotes/quote-2/edit'])(
  'a user who may not choose the currency of line items can add one to a quote in pounds (%s)',
  async (address) => {
    // Only the line items have a closed currency. The quote's own currency stays open, and a new
    // item has to follow it although the user can't choose it there.
    await continueWithRights({ Products: noCurrency }, network);
    const { form, record } = await openForm(address, { activeTab: 'lineitems' });
    record.set({ name: 'Ovens', currency_id: 'gbp', date_quote_expected_closed: '2027-01-31' });
    record.set({ billing_account_id: 'account-1', billing_account_name: 'Harbour Bakery' });
    document.querySelector<HTMLElement>('.qli-group__add')?.click();
    // The new item is expected after the existing ones, so the last product is the one just added.
    // `quote-2` has others before it.
    const item = form.parts?.records?.findLast(({ module }) => module === 'Products');
    item?.set({ name: 'Oven', product_template_name: 'Oven', discount_price: 100 });
    // Taken before the save, to compare the subtotal that the form calculated with the one that
    // the server stores.
    const { new_sub } = record.attributes;
    expect((await form.save()).result).toBe('saved');
    expect(await read(`Quotes/${record.id}`)).toMatchObject({ new_sub: Number(new_sub) });
  },
);

// The numbers count the delete buttons of numbered items, those of comments, and the add buttons.
// With all rights, 4 and 1 match the five items of the quote. The limits are on products, so the
// comment keeps its button.
test.each([
  ['may change line items', {}, [4, 1, 2]],
  ['may not add or delete them', { create: 'no', delete: 'no' }, [0, 1, 0]],
])('a user who %s is offered that in a quote', async (_who, rights, offered) => {
  await continueWithRights({ Products: rights }, network);
  await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  const count = (selector: string) => document.querySelectorAll(selector).length;
  await expect.poll(() => count('.qli-item')).toBe(5);
  const selectors = ['.qli-item__number ~ .qli-item__delete', '.qli-item--comment .qli-item__delete'];
  expect([...selectors, '.qli-group__add'].map(count)).toEqual(offered);
});

test('a user who may not see prices can change a quote, and the server calculates its total', async () => {
  const fields = { discount_price: hidden, discount_amount: hidden };
  await continueWithRights({ Products: { fields } }, network);
  const { form, record } = await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  const oven = form.parts?.records?.find(({ module }) => module === 'Products');
  const { total } = record.attributes;
  oven?.set('quantity', 6);
  // The new amount can't be calculated without the price. The total must become unknown instead of
  // keeping a value that no longer fits.
  expect(record.get('total')).toBeNaN();
  oven?.set('quantity', 3);
  // 3 is the quantity that was loaded. Going back to it must restore the known total, as nothing
  // differs from the stored quote any more.
  expect(Number(record.get('total'))).toBe(total);
  oven?.set('quantity', 6);
  expect((await form.save()).result).toBe('saved');
  // The server knows the price: 112406.7 is 52231.95 more than the 60174.75 that the next test
  // finds for the unchanged quote.
  expect(await read('Quotes/quote-1')).toMatchObject({ total: 112406.7 });
});

test('a user who may not see prices changes a quote without a network, and its total is unknown', async () => {
  const fields = { discount_price: hidden, discount_amount: hidden };
  await continueWithRights({ Products: { fields } }, network);
  const device = await TestDevice.start();
  // The class is exchanged before the models are declared again, so that the beans created from
  // here on are offline beans.
  Object.assign(app.data, { beanModel: OfflineBean });
  app.data.reset();
  app.data.declareModels();
  const online = app.network;
  // Registered before the network is replaced, so the original comes back even if a check fails
  // and later tests aren't left offline.
  onTestFinished(() => {
    Object.assign(app, { network: online });
    device.stop();
  });
  const { form } = await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  const readTotal = async () => (await device.layers.storage.records.read('Quotes', 'quote-1'))?.total;
  // Shows that the device has stored the quote with a known total, so the null at the end results
  // from the change.
  expect(await readTotal()).toBe(60174.75);
  Object.assign(app, { network: { type: 'none' } });
  form.parts?.records?.find(({ module }) => module === 'Products')?.set('quantity', 6);
  expect((await form.save()).result).toBe('saved');
  // The form's total is not a number here. It is stored as null, so the old 60174.75 doesn't pass
  // for the total of the changed quote.
  expect(await readTotal()).toBeNull();
});

test.each([
  ['adds a product to', true, 23766.97],
  ['exchanges a product of', false, 396347.5],
])(
  'the server takes the price when a user who may not see prices %s a quote',
  async (_what, isNew, total) => {
    await continueWithRights({ Products: noPrices }, network);
    const { form, record } = await openForm('Quotes/quote-2/edit', { activeTab: 'lineitems' });
    if (isNew) document.querySelector<HTMLElement>('.qli-group__add')?.click();
    // The quote has two items at first, so the added one is at index 2. To exchange a product, the
    // first item is used.
    document.querySelectorAll('.qli-item')[isNew ? 2 : 0]?.querySelector('button')?.click();
    await page.getByText('Deck oven').click();
    // Waits until the chosen product has reached the record. The form can't know its price, so the
    // total turns into `NaN`; saving earlier could miss the choice.
    await expect.poll(() => record.get('total')).toBeNaN();
    await form.save();
    expect(await read('Quotes/quote-2')).toMatchObject({ total });
  },
);

// With an open `likely_case` an unknown total is null, a field that the user can fill in. If it is
// closed too, the total is `NaN`. `toEqual` treats `NaN` as equal to itself.
test.each([
  ['their total', { discount_price: closed }, null],
  ['anything about them', { discount_price: closed, likely_case: closed }, Number.NaN],
])(
  'the server takes the price when a user who may not enter prices, and may change %s, exchanges a product',
  async (_what, fields, unknown) => {
    await continueWithRights({ RevenueLineItems: { fields } }, network);
    const address = 'RevenueLineItems/line-item-1';
    const { form, record } = await openForm(`${address}/edit`);
    // Hands the product straight to the relate field, as if it had been picked from the list, and
    // returns the total that results.
    const choose = async (id: unknown) => {
      const product = app.data.createBean('ProductTemplates', await read(`ProductTemplates/${id}`));
      const field = form.getField('product_template_name');
      if (field instanceof RelateField) await field.onRelatedItemSelected(product);
      return record.get('likely_case');
    };
    const { product_template_id: former, likely_case: total } = record.attributes;
    expect(await choose('product-2')).toEqual(unknown);
    // While the price is unknown there is no amount to convert, so the currency is locked.
    expect(canChangeCurrency(record)).toBe(false);
    // Choosing the former product again brings back its known price and with it the total.
    expect(Number(await choose(former))).toBe(total);
    record.set('quantity', 4);
    // The price of the former product is known again, so the total follows the quantity: 4 times
    // 14900 is 59600.
    expect(Number(record.get('likely_case'))).toBe(59600);
    // What the user enters is for this product.
    if (unknown === null) record.set('likely_case', '5000');
    await choose('product-2');
    // The 5000 entered for the former product must not survive the exchange, so the total is
    // unknown again for the next product.
    expect(await choose('product-3')).toEqual(unknown);
    await choose('product-2');
    expect((await form.save()).result).toBe('saved');
    // The server takes the price of the product chosen last: 4 times 3200 is 12800, and neither
    // 5000 nor 59600 is left.
    expect(await read(address)).toMatchObject({ quantity: 4, discount_price: 3200, likely_case: 12800 });
  },
);
