/*
 * Checks that a form can be saved again after a failed or interrupted save without losing,
 * doubling or overwriting anything. `start` brings up the server and a network that can fail
 * chosen writes; the tests then open a form, enter values, provoke a fault and save again. Results
 * are mostly read from the server, often with counts of records that reveal duplicates. The table
 * of screens runs the same two tests for many kinds of records. The tests after it cover single
 * cases: pictures, returning to an earlier screen, changes between two saves, and conflicts with a
 * colleague.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { MultiAttachmentsField } from '../../fields/multi-attachments/multi-attachments-field';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { convertLead } from '../actions/convert-records';
import appointments from '../appointments';
import emails from '../emails';
import { FiltersManager } from '../filters/filters-manager';
import leadConversion from '../lead-conversion';
import { LeadConversionView } from '../lead-conversion/lead-conversion-view';
import noteForm from '../note-form';
import opportunityForm from '../opportunity-form';
import { RliCollectionEditView } from '../opportunity-form/rli-collection-edit-view';
import quotes from '../quotes';
import { convertToOpportunity } from '../quotes/conversions';
import { QuoteLineItems } from '../quotes/quote-line-items';
import type { EditView } from './edit-view';
import {
  create,
  type LoadedForm,
  openForm,
  read,
  sendAsColleague,
  showConfirm,
  startWithServer,
} from './test-server-form';

let network: FaultyNetwork;

/**
 * Replaces `network`, so faults and counts from an earlier start are gone. Tests that compare an
 * undisturbed run with a disturbed one call this before both, as their record counts can only
 * match if both begin with the same data.
 */
async function start(): Promise<void> {
  network = await startWithServer(
    'saves',
    opportunityForm,
    quotes,
    leadConversion,
    appointments,
    noteForm,
    emails,
  );
}

beforeEach(() => showConfirm.mockClear());

/** Counts the records, to detect duplicates left by a failed save. */
const count = async (...modules: string[]) =>
  Promise.all(modules.map(async (module) => (await read(`${module}/count`)).record_count));

function getLineItems(form: EditView): QuoteLineItems {
  if (!(form.parts instanceof QuoteLineItems)) throw new Error('The form has no line items.');
  return form.parts;
}

function getList(record: TarvoBean, name: string): MixedBeanCollection {
  const list = record.get(name);
  if (!(list instanceof MixedBeanCollection)) throw new Error(`There is no list ${name}.`);
  return list;
}

/** Describes a quote without the ids of its parts. */
async function describeQuote(id: string) {
  const { name, total, bundles } = await read(`Quotes/${id}`);
  // Returning undefined from the reviver removes a member. This drops what differs between two
  // runs, such as `id`, `quote_id` or `date_modified`, while names, quantities and prices stay and
  // can be compared.
  const simplify = (value: unknown): unknown =>
    JSON.parse(JSON.stringify(value), (key, member) =>
      /^(id|.*_id|date_.*|_acl|product_bundles|products)$/.test(key) ? undefined : member,
    );
  // The counts cover the whole server, so parts that a failed save left outside this quote show up
  // too.
  return [name, total, simplify(bundles), await count('Products', 'ProductBundles', 'ProductBundleNotes')];
}

function addFiles(form: EditView, list: string, ...names: string[]): void {
  const field = form.getField(list);
  if (!(field instanceof MultiAttachmentsField)) throw new Error('There are no attachments.');
  field.addFiles(names.map((name) => new File([name], name)));
}

/**
 * Sorted, because the order in which files or guests were stored doesn't matter here. A file that
 * was stored twice appears as a repeated name.
 */
function getNames(list: unknown): string[] {
  const { records } = membersOf(list);
  return Array.isArray(records) ? records.map(({ name }) => String(name)).sort() : [];
}

/**
 * One prepared change, ready to be saved. `save` can be called again after a failure and then
 * continues with the same form or manager, and `describe` reads from the server, not from the
 * form.
 */
interface Screen {
  save(): Promise<unknown>;
  /** Describes what the server has after the save. */
  describe(): Promise<unknown>;
}

const account = { id: 'account-1', name: 'Harbour Bakery' };

/**
 * The keys become test titles. Each function opens a screen and enters values but doesn't save
 * yet, so a test can set up faults in between. It runs twice per test, so `describe` leaves out
 * generated ids, which would differ between the runs.
 */
const screens: Record<string, () => Promise<Screen>> = {
  async 'a quote whose line items were changed'() {
    const { form, record } = await openForm('Quotes/quote-1/edit');
    const lineItems = getLineItems(form);
    const [home, group] = lineItems.groups;
    if (!home || !group) throw new Error('The quote has no groups.');
    const [oven, comment] = lineItems.getItems(home);
    // Puts several kinds of change into a single save: a changed item, a removed item, a removed
    // group and a new group with two items. A fault can then hit the save while part of it is
    // already stored.
    record.set('name', 'Ovens');
    oven?.set('quantity', 7);
    if (comment) lineItems.removeItem(comment);
    lineItems.removeGroup(group);
    const extras = lineItems.addGroup({ name: 'Extras' });
    lineItems.addItem(extras, 'products').set({ name: 'Table', discount_price: 100 });
    lineItems.addItem(extras, 'product_bundle_notes').set('description', 'Oak');
    return { save: () => form.save(), describe: () => describeQuote('quote-1') };
  },

  async 'a new quote'() {
    const { form, record } = await openForm('Quotes/create');
    const { id: billing_account_id, name: billing_account_name } = account;
    record.set({ name: 'Chairs', billing_account_id, billing_account_name });
    const lineItems = getLineItems(form);
    // The tax rate arrives some time after the form has opened. Saving before that could store a
    // different quote from run to run.
    await expect.poll(() => record.get('taxrate_id')).toBeTruthy();
    const group = lineItems.addGroup({ name: 'Dining room' });
    lineItems.addItem(group, 'products').set({ name: 'Chair', discount_price: 50 });
    return { save: () => form.save(), describe: () => describeQuote(record.id ?? '') };
  },

  async 'a quote of a revenue line item'() {
    const parentModel = app.data.createBean('RevenueLineItems', await read('RevenueLineItems/line-item-1'));
    const { form, record } = await openForm('Quotes/create', { convertOptions: { parentModel } });
    await expect.poll(() => record.get('taxrate_id') && record.get('billing_address_city')).toBeTruthy();
    return {
      save: () => form.save(),
      async describe() {
        // The line item's `quote_name` shows whether the link between the two records was stored,
        // not just the quote.
        const { quote_name } = await read('RevenueLineItems/line-item-1');
        return [quote_name, await describeQuote(record.id ?? '')];
      },
    };
  },

  async 'a new opportunity with line items'() {
    const { form, record } = await openForm('Opportunities/create');
    record.set({ name: 'Ovens', account_id: account.id, account_name: account.name });
    const { parts } = form;
    if (!(parts instanceof RliCollectionEditView)) throw new Error('There are no line items.');
    for (const name of ['Oven', 'Table']) {
      parts.addNewRLItem();
      parts.collection.last()?.set({ name, likely_case: 70 });
    }
    return {
      save: () => form.save(),
      async describe() {
        const { name, amount } = await read(`Opportunities/${record.id}`);
        return [name, amount, await count('Opportunities', 'RevenueLineItems')];
      },
    };
  },

  async 'a new meeting with a guest who gets an invitation'() {
    const { form, record } = await openForm('Meetings/create');
    record.set({ name: 'Tasting', send_invites: true });
    getList(record, 'invitees').add({ id: 'contact-1', _module: 'Contacts', _link: 'contacts' });
    return {
      save: () => form.save(),
      async describe() {
        const { name, invitees } = await read(`Meetings/${record.id}`);
        return [name, getNames(invitees), await count('Meetings')];
      },
    };
  },

  async 'a new note with three files'() {
    const { form, record } = await openForm('Notes/create');
    record.set('name', 'Plans');
    addFiles(form, 'attachment_list', 'a.txt', 'b.txt', 'c.txt');
    return {
      save: () => form.save(),
      async describe() {
        const { name, attachment_list } = await read(`Notes/${record.id}`);
        return [name, getNames(attachment_list), await count('Notes')];
      },
    };
  },

  async 'a note that gets another file'() {
    const { form } = await openForm('Notes/note-1/edit');
    addFiles(form, 'attachment_list', 'a.txt');
    return {
      save: () => form.save(),
      async describe() {
        const { attachment_list } = await read('Notes/note-1');
        return [getNames(attachment_list), await count('Notes')];
      },
    };
  },

  async 'a mail with a recipient and a file'() {
    const { form, record } = await openForm('Emails/create');
    const [inbox] = [{ _module: 'EmailParticipants', email_address: 'ines@bakery.example' }];
    record.set({ name: 'Plans', outbound_email_id: 'mail-max' });
    getList(record, 'to_collection').add(app.emailParticipants.convertToEmailParticipants([inbox], 'to'));
    addFiles(form, 'attachments_collection', 'a.txt');
    return {
      save: () => form.save(),
      async describe() {
        const { state, to_collection, attachments_collection } = await read(`Emails/${record.id}`);
        const people = await count('Emails', 'EmailParticipants');
        return [state, getNames(to_collection), getNames(attachments_collection), people];
      },
    };
  },

  async 'a filter that was renamed'() {
    const filter = app.data.createBean('Filters', await read('Filters/filter-1'));
    const manager = new FiltersManager(filter, 'Accounts');
    const filterDef = { id: 'filter-1', name: 'Bakeries' };
    return {
      // Resolves as soon as remoteSave calls back, whatever it passes. That is enough, as
      // saveInTheEnd looks at the number of failures and not at the result.
      save: () => new Promise((callback) => manager.remoteSave({ filterDef, callback })),
      async describe() {
        const { name, filter_definition } = await read('Filters/filter-1');
        return [name, filter_definition, await count('Filters')];
      },
    };
  },

  async 'the conversion of a lead'() {
    app.controller.navigate('Leads/lead-3');
    await convertLead({}, app.data.createBean('Leads', { id: 'lead-3' }));
    const wizard = app.controller.layoutManager.getRecordLayout()?.getMainView();
    if (!(wizard instanceof LeadConversionView)) throw new Error('There is no lead to convert.');
    // Both steps need a selected entry before the conversion starts. The count grows with them:
    // one selected radio button after step 0, two after step 1.
    for (const index of [0, 1]) {
      wizard.switchView({ index });
      await expect
        .poll(() => document.querySelectorAll('.list-item-radio--selected'))
        .toHaveLength(index + 1);
    }
    return {
      save: () => wizard.convert(),
      async describe() {
        const { status } = await read('Leads/lead-3');
        return [status, await count('Contacts', 'Accounts', 'Opportunities')];
      },
    };
  },
};

/** Saves again until nothing fails. */
async function saveInTheEnd({ save }: Pick<Screen, 'save'>): Promise<number> {
  // A new failure during the save leads to another attempt, whatever the save itself returns. If
  // the first two attempts meet a failure and the third doesn't, the result is 1 + 1 + 1 = 3.
  const { failures } = network;
  await save();
  return network.failures > failures ? 1 + (await saveInTheEnd({ save })) : 1;
}

const cases = Object.entries(screens).flatMap(([what, open]) =>
  (['refused', 'answer spoilt'] as const).map((fault) => [what, fault, open] as const),
);

test.each(cases)(
  '%s, each request %s: saving again stores what was entered exactly once',
  async (_what, fault, open) => {
    await start();
    const undisturbed = await open();
    await undisturbed.save();
    const expected = await undisturbed.describe();

    await start();
    const screen = await open();
    // Set after the screen has opened, so that loading it isn't disturbed.
    network.failEachOnce(fault);
    // More than one attempt proves that a fault did occur. Otherwise the comparison below would
    // say nothing about repeated saves.
    expect(await saveInTheEnd(screen)).toBeGreaterThan(1);
    expect(await screen.describe()).toEqual(expected);
    // No other user has changed anything.
    const question = expect.stringContaining(app.lang.get('ERR_MOBILE_CONFLICT'));
    // Rules out the question about a conflict and no other: a screen may still ask for something
    // else.
    expect(showConfirm).not.toHaveBeenCalledWith(question, expect.anything());
  },
  60_000,
);

test.each(Object.entries(screens))(
  '%s: what is being saved arrives as a whole, even if the app closes the screen meanwhile',
  async (_what, open) => {
    await start();
    const undisturbed = await open();
    const outcome = await undisturbed.save();
    const expected = await undisturbed.describe();

    await start();
    const screen = await open();
    const { length } = network.writes;
    const saving = screen.save();
    // Waits for the first write to be under way and checks every millisecond, so that the screens
    // are disposed of while the save is still running. With a longer interval, the save could be
    // over by then.
    await expect.poll(() => network.writes.length, { interval: 1 }).toBeGreaterThan(length);
    app.controller.clean({ disposeAll: true });
    expect(await saving).toEqual(outcome);
    expect(await screen.describe()).toEqual(expected);
  },
  60_000,
);

function choosePicture(form: EditView, name: string): void {
  const file = { fieldName: 'picture', fileData: { name, binary: new Blob([name]) } };
  form._onFileFieldChange({ name: 'picture', type: 'image' }, file, 'prepared');
}

test.each(['another picture', 'none'])(
  'the answer to the upload of a picture is lost: the user then chooses %s, and is not asked about a colleague',
  async (choice) => {
    await start();
    const { form } = await openForm('Contacts/contact-1/edit');
    choosePicture(form, 'first.png');
    // The server has stored first.png, but the form doesn't know. The next save meets a version it
    // hasn't seen and must recognise it as the user's own.
    network.failWrite('answer lost');
    await form.save();
    if (choice === 'none') form._onFileFieldClear({ name: 'picture', type: 'image' });
    else choosePicture(form, 'second.png');
    expect(await form.save()).toEqual({ result: 'saved' });
    expect(showConfirm).not.toHaveBeenCalled();
    const { picture } = await read('Contacts/contact-1/file');
    expect(membersOf(picture).name).toBe(choice === 'none' ? undefined : 'second.png');
  },
);

test('a user who leaves the form after the answer to an upload was lost sees the picture that the server has', async () => {
  await start();
  const path = 'Contacts/contact-1';
  app.controller.navigate(path);
  const getPicture = () => {
    const layout = app.controller.layoutManager.getRecordLayout();
    return layout?.options.baseType === 'detail' && layout.model?.get('picture');
  };
  await expect.poll(getPicture).toBeTruthy();
  const { form } = await openForm(`${path}/edit`);
  choosePicture(form, 'new.png');
  network.failWrite('answer lost');
  await form.save();
  form.discardChanges();
  app.controller.goBack();
  // The expected picture comes from the server, because the form has only seen its save fail.
  const { picture } = await read(path);
  await expect.poll(getPicture).toBe(picture);
});

test('a user who leaves the form of a related record after the answer was lost sees that the server has it', async () => {
  await start();
  const path = 'Accounts/account-1';
  app.controller.navigate(path);
  await page.getByRole('tab', { name: 'Related' }).click();
  const getTasks = () =>
    document.querySelector(`a[href="#${path}/link/tasks"] .related-item__count`)?.textContent;
  const countTasks = async () => `(${(await read(`${path}/link/tasks/count`)).record_count})`;
  const before = await countTasks();
  await expect.poll(getTasks).toBe(before);
  const { form, record } = await openForm(`${path}/link/tasks/create`);
  record.set('name', 'Order flour');
  network.failWrite('answer lost');
  await form.save();
  form.discardChanges();
  app.controller.goBack();
  const after = await countTasks();
  // Makes sure that the server did store the task. Without this, an outdated count on the screen
  // would pass the next check.
  expect(after).not.toBe(before);
  await expect.poll(getTasks).toBe(after);
});

test('an account that the user returns to counts the opportunity that the server has made from a quote', async () => {
  await start();
  const path = 'Accounts/account-1';
  const values = { name: 'Ovens', date_quote_expected_closed: '2027-01-31', billing_account_id: account.id };
  const id = await create('Quotes', values);
  app.controller.navigate(path);
  await page.getByRole('tab', { name: 'Related' }).click();
  const getDeals = () =>
    document.querySelector(`a[href="#${path}/link/opportunities"] .related-item__count`)?.textContent;
  await expect.poll(getDeals).toBe('(1)');
  await convertToOpportunity(app.data.createBean('Quotes', { id }));
  // Going back before the new opportunity has opened would lead somewhere other than to the
  // account.
  await expect.poll(() => location.hash).toContain('#Opportunities/');
  app.controller.goBack();
  await expect.poll(getDeals).toBe('(2)');
});

test.each(['arrives', 'is lost'])(
  'the answer to the link between a line item and its new quote %s: the line item that Back leads to knows the quote',
  async (answer) => {
    await start();
    const path = 'RevenueLineItems/line-item-1';
    app.controller.navigate(path);
    const getItem = () => app.controller.layoutManager.getRecordLayout()?.model;
    await expect.poll(() => getItem()?.get('name')).toBeTruthy();
    const { form, record } = await openForm('Quotes/create', { convertOptions: { parentModel: getItem() } });
    await expect.poll(() => record.get('taxrate_id') && record.get('billing_address_city')).toBeTruthy();
    const isLost = answer === 'is lost';
    // The 1 passes over the first write, which creates the quote, and aims the fault at the one
    // that links it.
    if (isLost) network.failWrite('answer lost', 1);
    await form.save();
    // After a failure the form stays open, so the user has to give it up. After a success, it
    // leads to the new quote by itself, and Back may only follow once that has happened.
    if (isLost) form.discardChanges();
    else await expect.poll(() => location.hash).toBe(`#Quotes/${record.id}`);
    app.controller.goBack();
    await expect.poll(() => getItem()?.module).toBe('RevenueLineItems');
    await expect.poll(() => getItem()?.get('quote_id')).toBe(record.id);
  },
);

/**
 * What the test below needs to treat the two kinds of form alike: the module of their items and
 * how a user adds and removes one. `add` returns the new item, so that its values can be set.
 */
const lineItemForms = {
  Quotes: {
    items: 'Products',
    add: (form: EditView) => {
      const lineItems = getLineItems(form);
      return lineItems.addItem(lineItems.ensureDefaultGroup(), 'products');
    },
    remove: (form: EditView, item: TarvoBean) => getLineItems(form).removeItem(item),
  },
  Opportunities: {
    items: 'RevenueLineItems',
    add: ({ parts }: EditView) => {
      if (parts instanceof RliCollectionEditView) parts.addNewRLItem();
      return parts?.records?.at(-1);
    },
    remove: ({ parts }: EditView, item: TarvoBean) => {
      // The button is found by the item's position, so the rows on the screen have to be in the
      // order of `records`. An unknown item gives -1, where no button is found, and nothing is
      // clicked.
      const index = parts?.records?.indexOf(item) ?? -1;
      document.querySelectorAll<HTMLElement>('.line-item__delete')[index]?.click();
    },
  },
};

// The first save stores Changed, Removed and Theirs, but its answer gets lost. The colleague then
// sets Theirs to 5, and the user sets Changed to 7, removes Removed and adds Added with 2. The
// next save has to store the user's changes and leave the 5 alone, although 1 was entered there.
// That makes 3 - 1 + 1 = 3 new records. The form stays open, or is closed and reopened before or
// after the user's changes.
test.each([
  ['Quotes', 'stays open'],
  ['Quotes', 'is closed before'],
  ['Quotes', 'is closed after'],
  ['Opportunities', 'stays open'],
  ['Opportunities', 'is closed before'],
  ['Opportunities', 'is closed after'],
] as const)(
  '%s: line items that the user changes when the answer to the first save is lost are saved as they are, form %s',
  async (module, fate) => {
    await start();
    const { items, add, remove } = lineItemForms[module];
    const countItems = async () => Number(await count(items));
    const { form, record } = await openForm(`${module}/create`);
    const { id, name } = account;
    // Fills the account under the names of both modules, so that the same lines serve quotes and
    // opportunities. `enter` does the same with the two names for the price.
    record.set({ name: 'Ovens', account_id: id, account_name: name });
    record.set({ billing_account_id: id, billing_account_name: name });
    const enter = (to: EditView, values: object) =>
      add(to)?.set({ discount_price: 10, likely_case: 10, ...values });
    enter(form, { name: 'Changed', quantity: 1 });
    enter(form, { name: 'Removed' });
    enter(form, { name: 'Theirs', quantity: 1 });
    const before = await countItems();
    network.failWrite('answer spoilt');
    await form.save();

    const [theirs] = recordsOf(await read(items, { filter: [{ name: 'Theirs' }] }));
    await sendAsColleague('PUT', `${items}/${theirs?.id}`, { quantity: 5 });
    // Disposes of the screens and opens the same address again. The new form has to bring back
    // what was entered, since the steps below look for the items by name.
    const reopen = async () => {
      app.controller.clean({ disposeAll: true });
      return (await openForm(`${module}/create`)).form;
    };
    const same = fate === 'is closed before' ? await reopen() : form;
    const find = (wanted: string) => same.parts?.records?.find((item) => item.get('name') === wanted);
    find('Changed')?.set('quantity', 7);
    const removed = find('Removed');
    if (removed) remove(same, removed);
    enter(same, { name: 'Added', quantity: 2 });
    const last = fate === 'is closed after' ? await reopen() : same;
    expect(await last.save()).toEqual({ result: 'saved' });
    const query = {
      filter: [{ name: { $in: ['Changed', 'Removed', 'Theirs', 'Added'] } }],
      order_by: 'name:desc',
    };
    const stored = recordsOf(await read(items, query)).map((item) => [item.name, item.quantity]);
    expect([stored, await countItems()]).toEqual([
      [
        ['Theirs', 5],
        ['Changed', 7],
        ['Added', 2],
      ],
      before + 3,
    ]);
  },
);

test('a new meeting is saved without a guest whom a colleague has deleted, and the user is told once', async () => {
  await start();
  const { form, record } = await openForm('Meetings/create');
  const [gone, present] = ['contact-1', 'contact-2'];
  const { name } = await read(`Contacts/${present}`);
  record.set({ name: 'Tasting' });
  getList(record, 'invitees').add(
    [gone, present].map((id) => ({ id, _module: 'Contacts', _link: 'contacts' })),
  );
  // The guest has to be deleted after the form has taken it in but before the save, which then
  // refers to a record that is gone.
  await app.api.callAsync('delete', app.api.buildURL('Contacts', 'delete', { id: gone }));
  const show = vi.spyOn(app.alert, 'show');
  await form.save();
  expect(getNames((await read(`Meetings/${record.id}`)).invitees)).toContain(name);
  const warnings = show.mock.calls.filter(([, options]) => options?.level === 'warning');
  // The keys are compared as a list, so a second warning about the same guest would fail here.
  expect(warnings.map(([key]) => key)).toEqual([`lost_record_${gone}`]);
  expect(app.alert.get('not_found_error')).toBeUndefined();
});

test('nothing counts as saved after the user has undone what the server refused', async () => {
  await start();
  const { form, record } = await openForm('Quotes/quote-1/edit');
  const [item] = getLineItems(form).products;
  const save = () => form.save([], { skipResultHandling: true });
  const refusal = JSON.stringify({
    method: 'PUT',
    path: '*',
    times: 1,
    status: 422,
    body: { error: 'refused' },
  });
  for (const [changed, field] of [
    [record, 'name'],
    [item, 'quantity'],
  ] as const) {
    const before = changed?.get(field);
    changed?.set(field, 7);
    await fetch('/_servers/saves/_sample/faults', { method: 'POST', body: refusal });
    expect(await save()).toMatchObject({ result: 'error' });
    // With the old value back, there is nothing left to send. A result of 'saved' would mean that
    // the refused value still counts as a change.
    changed?.set(field, before);
    expect(await save()).toEqual({ result: 'unchanged' });
  }
});

test('a user who corrects a refused line item is not asked about the total that the others have changed', async () => {
  await start();
  const { form } = await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  const [first, second] = getLineItems(form).products;
  first?.set('quantity', 7);
  second?.set('quantity', 8);
  // The first write, for the first item, goes through and the second is refused. The server's
  // total then includes 7 of the first item, and this difference may not be taken for a
  // colleague's change.
  network.failWrite('refused', 1);
  expect(await form.save([], { skipResultHandling: true })).toMatchObject({ result: 'error' });
  second?.set('quantity', 9);
  expect(await form.save()).toEqual({ result: 'saved' });
  expect(showConfirm).not.toHaveBeenCalled();
  const items = await Promise.all([first, second].map((item) => read(`Products/${item?.id}`)));
  expect(items.map(({ quantity }) => quantity)).toEqual([7, 9]);
});

/**
 * Changes two values that go into the total, one in a line item and one in the quote itself. They
 * are saved by separate requests, so one can be stored without the other.
 */
async function changeQuote(): Promise<LoadedForm> {
  await start();
  const opened = await openForm('Quotes/quote-1/edit', { activeTab: 'lineitems' });
  getLineItems(opened.form).products[0]?.set('quantity', 7);
  opened.record.set('shipping', 50);
  return opened;
}

test('the total of a quote includes its line items also after one of them was refused', async () => {
  const { form, record } = await changeQuote();
  network.failWrite('refused', 1);
  expect(await form.save()).toMatchObject({ result: 'error' });
  // The form shows the total with both changes, the same 129747.35 that the server has after the
  // full save in the next test.
  expect(record.get('total')).toBe('129747.35');
});

test('the user is not asked about a total that follows from what a repeated request has changed', async () => {
  const { form } = await changeQuote();
  // The phone has repeated it by itself.
  await sendAsColleague('PUT', 'Quotes/quote-1', { shipping: 50 });
  // The repeated request has stored the shipping without the line item, so the server's total
  // differs from the form's. Since it follows from the user's own changes, the save has to go
  // through.
  expect(await form.save()).toEqual({ result: 'saved' });
  expect(showConfirm).not.toHaveBeenCalled();
  expect(await read('Quotes/quote-1')).toMatchObject({ total: 129747.35 });
});

test.each([
  ['quote', 'Quotes/quote-1', { name: 'Theirs' }],
  ['line item', 'Products/quoted-item-1', { quantity: 9 }],
])(
  'there is nothing to lose after a half-saved form has given in to a colleague who changed the %s',
  async (_what, path, theirs) => {
    await start();
    const { form, record } = await openForm('Quotes/quote-1/edit');
    const [item] = getLineItems(form).products;
    record.set('name', 'Ours');
    item?.set('quantity', 7);
    await fetch('/_servers/saves/_sample/faults', {
      method: 'POST',
      body: JSON.stringify({ method: 'PUT', path: 'Products/*', times: 1, status: 422, body: {} }),
    });
    await form.save();
    expect(form.hasUnsavedChanges()).toBe(true);
    await sendAsColleague('PUT', path, theirs);
    record.set('name', 'Ours again');
    // Answers the question with no, which gives up the user's changes. That has to cover the quote
    // and the item, whichever the colleague changed, or the form would still have something to
    // lose.
    showConfirm.mockResolvedValueOnce(false);
    await form.save();
    expect(showConfirm).toHaveBeenCalledOnce();
    expect(form.hasUnsavedChanges()).toBe(false);
  },
);

describe('a new quote that is not linked yet to its revenue line item', () => {
  const openQuote = async () => {
    const parentModel = app.data.createBean('RevenueLineItems', await read('RevenueLineItems/line-item-1'));
    const opened = await openForm('Quotes/create', { convertOptions: { parentModel } });
    await expect.poll(() => opened.record.get('taxrate_id')).toBeTruthy();
    return opened;
  };
  // Leaves a quote that the server has created while its link to the line item was refused: the 1
  // lets the first write through.
  const startHalfSaved = async () => {
    await start();
    const { form, record } = await openQuote();
    network.failWrite('refused', 1);
    await form.save();
    return { form, record, id: record.id ?? '' };
  };
  const readQuoteId = async () => (await read('RevenueLineItems/line-item-1')).quote_id;

  test('is linked by the next save, even if the user has given in to a colleague meanwhile', async () => {
    const { form, record, id } = await startHalfSaved();
    record.set('name', 'Ours');
    await sendAsColleague('PUT', `Quotes/${id}`, { name: 'Theirs' });
    showConfirm.mockResolvedValueOnce(false);
    // This save ends with the user giving in, which counts as not saved, so the link is left to
    // the next one.
    await form.save();
    await form.save();
    expect(await readQuoteId()).toBe(id);
  });

  test('is linked when the session has ended meanwhile, and is not created again', async () => {
    const { id } = await startHalfSaved();
    const expected = await describeQuote(id);
    app.controller.clean({ disposeAll: true });
    // Opens the same conversion again, which has to find the half-saved quote and add just the
    // link. A second quote with a line item of its own would raise the counts in describeQuote.
    await (await openQuote()).form.save();
    expect([await describeQuote(id), await readQuoteId()]).toEqual([expected, id]);
  });
});
