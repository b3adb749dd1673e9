import { mapValues, pick, pickBy } from 'lodash-es';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { editSeries } from '../actions/edit-series';
import appointments from '../appointments';
import { getEnd } from '../appointments/appointment-times';
import quotes from '../quotes';
import { QuoteLineItems } from '../quotes/quote-line-items';
import type { EditView } from './edit-view';
import { TestDevice } from './simulation/test-device';
import { type } from './test-form';
import {
  create,
  openForm,
  read,
  sendAsColleague,
  showConfirm,
  startWithServer,
  waitForForm,
} from './test-server-form';

/*
 * A colleague saves the same record while its form is open. Whatever both change, the colleague's work is kept, or the
 * user was asked.
 */

const CONTACT = 'Contacts/contact-1';

type Change = 'title' | 'first_name' | 'email' | 'tag' | 'picture';

const toList = (value: unknown) => (Array.isArray(value) ? value : []);

/** The new values of a contact. Each names its author. */
const CHANGES: Record<Change, (author: string, contact: Attributes) => Attributes> = {
  title: (author) => ({ title: author }),
  first_name: (author) => ({ first_name: author }),
  email: (author, { email }) => ({ email: [...toList(email), { email_address: `${author}@x.example` }] }),
  tag: (author, { tag }) => ({ tag: [...toList(tag), { name: author }] }),
  picture: (author) => ({ picture: `${author}.png` }),
};

async function changeAsColleague(what: Change): Promise<void> {
  const { picture, ...values }: Attributes = CHANGES[what]('theirs', await read(CONTACT));
  const form = new FormData();
  form.append('picture', new File(['x'], String(picture), { type: 'image/png' }));
  if (picture) await sendAsColleague('POST', `${CONTACT}/file/picture`, form);
  else await sendAsColleague('PUT', CONTACT, values);
}

function enter(form: EditView, what: Change): void {
  const { model } = form;
  const { picture, ...values }: Attributes = CHANGES[what]('own', model?.attributes ?? {});
  form.unsaved?.begin();
  model?.set(values);
  const file = { fieldName: 'picture', fileData: { name: String(picture), binary: 'x' } };
  if (picture) form._onFileFieldChange({ name: 'picture', type: 'image' }, file, 'prepared');
}

/** Whose changes the server has, by what was changed. */
async function findAuthors(): Promise<Record<Change, string[]>> {
  const contact: Attributes = { ...(await read(CONTACT)), picture: await read(`${CONTACT}/file`) };
  const find = (what: Change) => {
    const text = JSON.stringify(contact[what]) ?? '';
    return ['own', 'theirs'].filter((author) => text.includes(author));
  };
  return {
    title: find('title'),
    first_name: find('first_name'),
    email: find('email'),
    tag: find('tag'),
    picture: find('picture'),
  };
}

async function start(): Promise<void> {
  showConfirm.mockReset();
  await startWithServer('colleagues', appointments, quotes);
}

const ALL = Object.keys(CHANGES) as Change[];
const SAVES: Change[][] = [
  ['first_name'],
  ['title', 'picture'],
  ['title', 'email', 'tag'],
  ['email', 'tag', 'picture'],
];

/** When the device sends the changes: at once without offline mode, at once with it, or after a time without a network. */
type Mode = 'without offline mode' | 'with offline mode' | 'later';

const MODES: Mode[] = ['without offline mode', 'with offline mode', 'later'];

async function save(form: EditView): Promise<boolean> {
  return (await form.save()).result === 'saved';
}

/** The user saves without a network, and the device sends the changes when it is back. */
async function saveLater(
  device: TestDevice,
  form: EditView,
  changeAsColleague: () => Promise<void>,
): Promise<void> {
  const { network } = app;
  Object.assign(app, { network: { type: 'none' } });
  expect(await save(form)).toBe(true);
  await changeAsColleague();
  Object.assign(app, { network });
  await expect
    .poll(async () => {
      vi.setSystemTime(Date.now() + 60_000);
      await device.layers.syncManager.sync();
      return device.readLog();
    })
    .toBe('[[]]');
  vi.useRealTimers();
}

const cases = MODES.flatMap((mode) =>
  ALL.flatMap((change) => SAVES.map((changed) => [change, changed, mode] as const)),
);

test.each(cases)('a colleague changes the %s, and the user %j, saved %s', async (change, changed, mode) => {
  // Lists have room for the changes of both.
  const isAsked = changed.includes(change) && !['email', 'tag'].includes(change);
  for (const isMerged of isAsked ? [true, false] : [true]) {
    await start();
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    showConfirm.mockResolvedValue(isMerged);
    const { form, record } = await openForm(`${CONTACT}/edit`);
    for (const each of changed) enter(form, each);
    if (device && mode === 'later') await saveLater(device, form, () => changeAsColleague(change));
    else {
      await changeAsColleague(change);
      expect(await save(form)).toBe(!isAsked);
    }
    expect(showConfirm).toHaveBeenCalledTimes(isAsked ? 1 : 0);
    // Nothing is left to save of what the user has given up.
    if (isAsked && mode !== 'later') expect(await save(form)).toBe(isMerged);

    const authors = await findAuthors();
    for (const each of changed) expect(authors[each].includes('own'), each).toBe(isMerged);
    if (!isAsked || !isMerged) expect(authors[change]).toContain('theirs');
    if (mode === 'later') continue;
    const { title, email, tag } = await read(CONTACT);
    expect(record.attributes).toMatchObject({ title, email, tag });
  }
});

test.each<[Change[]]>([[['title']], [['title', 'picture']]])(
  "without a network, the user saves %j, and is asked about a colleague's title that only the device knows",
  async (changed) => {
    for (const isMerged of [true, false]) {
      await start();
      const device = await TestDevice.start();
      onTestFinished(() => device.stop());
      showConfirm.mockResolvedValue(isMerged);
      const { form } = await openForm(`${CONTACT}/edit`);
      for (const each of changed) enter(form, each);
      await changeAsColleague('title');
      const records = [await read(CONTACT)];
      await device.layers.storage.copies.saveRecords({ module: 'Contacts', records, isWhole: true });
      const { network } = app;
      Object.assign(app, { network: { type: 'none' } });
      expect([await save(form), await device.readLog()]).toEqual([false, '[[]]']);
      Object.assign(app, { network });
      await save(form);
      expect(showConfirm).toHaveBeenCalledTimes(1);
      const authors = await findAuthors();
      for (const each of changed) expect(authors[each].includes('own'), each).toBe(isMerged);
    }
  },
);

const LISTED = ['id', 'name', 'first_name', 'last_name', 'email1', 'date_modified'];

test.each<[Change, isAsked: boolean]>([
  ['tag', false],
  ['email', false],
  ['title', true],
  ['picture', true],
])(
  'the form of a contact that the phone has only seen in a list opens without a network, and saves the %s with one',
  async (change, isAsked) => {
    for (const isMerged of isAsked ? [true, false] : [true]) {
      await start();
      await changeAsColleague(change);
      const device = await TestDevice.start();
      onTestFinished(() => device.stop());
      const records = [pick(await read(CONTACT), LISTED)];
      await device.layers.storage.copies.saveRecords({ module: 'Contacts', records });
      const { network } = app;
      Object.assign(app, { network: { type: 'none' } });
      const { form } = await openForm(`${CONTACT}/edit`);
      for (const each of [change, 'first_name'] as const) enter(form, each);
      Object.assign(app, { network });
      showConfirm.mockResolvedValue(isMerged);
      expect(await save(form)).toBe(true);
      expect(showConfirm).toHaveBeenCalledTimes(isAsked ? 1 : 0);
      const authors = await findAuthors();
      expect([authors.first_name, await device.readLog()]).toEqual([['own'], '[[]]']);
      const expected = isAsked ? [isMerged ? 'own' : 'theirs'] : ['own', 'theirs'];
      expect(authors[change]).toEqual(expected);
    }
  },
);

test.each([
  ['Documents', 'chosen', 'another file'],
  ['Notes', 'removed', 'another file'],
  ['Notes', 'chosen', 'another file'],
  ['Notes', 'chosen', 'the description'],
])(
  '%s: the user has %s a file, and a colleague saves %s, with the same name',
  async (module, way, theirs) => {
    await start();
    const upload = (path: string, content: string) => {
      const form = new FormData();
      form.append('filename', new File([content], 'prices.pdf'));
      return sendAsColleague('POST', `${path}/file/filename`, form);
    };
    const id = await create(module, { name: 'Prices' });
    const path = `${module}/${id}`;
    await upload(path, 'former');
    const { form } = await openForm(`${path}/edit`);
    form.unsaved?.begin();
    const field = { name: 'filename', type: 'file' };
    const file = { fieldName: 'filename', fileData: { name: 'prices.pdf', binary: new Blob(['own']) } };
    if (way === 'chosen') form._onFileFieldChange(field, file, 'prepared');
    else form._onFileFieldClear(field);
    if (theirs === 'another file') await upload(path, 'of a colleague');
    else await sendAsColleague('PUT', path, { description: 'For 2026' });
    // The form can also get the newer version before the user saves.
    await form.loadData({ forceFetch: true });
    await form.save();
    expect(showConfirm).toHaveBeenCalledTimes(theirs === 'another file' ? 1 : 0);
  },
);

const MEETING = 'Meetings/meeting-1';

test('a colleague changes the place of a meeting that the user moves', async () => {
  await start();
  const { form, record } = await openForm(`${MEETING}/edit`);
  form.unsaved?.begin();
  record.set({ date_start: '2030-01-01T10:00:00Z' });
  await sendAsColleague('PUT', MEETING, { location: 'theirs' });
  expect(await form.save()).toMatchObject({ result: 'saved' });
  expect(showConfirm).not.toHaveBeenCalled();
  expect(await read(MEETING)).toMatchObject({ location: 'theirs', duration_minutes: 30 });
});

test.each(MODES)(
  'a colleague moves a meeting to another day, and the user makes it longer, saved %s',
  async (mode) => {
    await start();
    showConfirm.mockResolvedValue(true);
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    const { form, record } = await openForm(`${MEETING}/edit`);
    form.unsaved?.begin();
    record.set({ date_end: getEnd(record.get('date_start'), { hours: 5, minutes: 0 }) });
    const [date_start, date_end] = ['2030-01-02T10:00:00Z', '2030-01-02T10:30:00Z'];
    const move = () => sendAsColleague('PUT', MEETING, { date_start, date_end });
    if (device && mode === 'later') await saveLater(device, form, move);
    else {
      await move();
      expect(await save(form)).toBe(false);
      expect(await save(form)).toBe(true);
    }
    expect(showConfirm).toHaveBeenCalledTimes(1);
    const meeting = await read(MEETING);
    expect(meeting).toMatchObject({ date_start, duration_hours: 5, duration_minutes: 0 });
    expect(Date.parse(String(meeting.date_end))).toBe(Date.parse('2030-01-02T15:00:00Z'));
  },
);

test('a colleague moves a series to another weekday, and the user to another hour', async () => {
  await start();
  showConfirm.mockResolvedValue(true);
  const onDay = (day: number, hour: number) => {
    const [date_start, date_end] = [hour, hour + 1].map((time) => new Date(2030, 0, day, time).toISOString());
    return { date_start, date_end };
  };
  const rule = { repeat_type: 'Weekly', repeat_dow: '2', repeat_count: 3 };
  const id = await create('Meetings', { name: 'Round', ...onDay(1, 9), ...rule });
  await editSeries({}, app.data.createBean('Meetings', { id }));
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set(onDay(1, 11));
  const theirs = { ...onDay(3, 9), repeat_dow: '4' };
  await sendAsColleague('PUT', `Meetings/${id}?all_recurrences=true`, theirs);
  expect(await save(form)).toBe(false);
  expect(await save(form)).toBe(true);
  expect(await read(`Meetings/${id}`)).toMatchObject({ repeat_dow: '2' });
});

const DEAL = 'Opportunities/opportunity-1';

/** What an amount of a deal is worth, whatever its currency. */
const worthOf = (deal: Attributes, name: string) =>
  Math.round(Number(app.currency.convertToBase(deal[name], String(deal.currency_id))));

const convertDeal = (deal: Attributes, currency_id: string) => ({
  ...mapValues(pickBy(pick(deal, 'best_case', 'worst_case')), (amount) =>
    app.currency.convertAmount(amount, String(deal.currency_id), currency_id),
  ),
  currency_id,
});

const currencyCases = MODES.flatMap((mode) =>
  ['', 500].flatMap((before) => [true, false].map((isMerged) => [before, mode, isMerged] as const)),
);

test.each(currencyCases)(
  'an amount of %j is entered while a colleague changes the currency, saved %s, merged: %j',
  async (before, mode, isMerged) => {
    await start();
    showConfirm.mockResolvedValue(isMerged);
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    await sendAsColleague('PUT', DEAL, { best_case: before });
    const deal = await read(DEAL);
    const { form, record } = await openForm(`${DEAL}/edit`);
    form.unsaved?.begin();
    record.set('best_case', 1000);
    const changeCurrency = () => sendAsColleague('PUT', DEAL, convertDeal(deal, 'gbp'));
    if (device && mode === 'later') await saveLater(device, form, changeCurrency);
    else {
      await changeCurrency();
      expect(await save(form)).toBe(false);
      await save(form);
    }
    expect(showConfirm).toHaveBeenCalledTimes(1);
    const stored = await read(DEAL);
    expect(worthOf(stored, 'best_case')).toBe(isMerged ? 1000 : Number(before));
    expect(worthOf(stored, 'worst_case')).toBe(worthOf(deal, 'worst_case'));
  },
);

test.each(currencyCases.filter(([, , isMerged]) => isMerged))(
  'a colleague enters an amount instead of %j while the user changes the currency, saved %s',
  async (before, mode) => {
    await start();
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    await sendAsColleague('PUT', DEAL, { best_case: before });
    const { form, record } = await openForm(`${DEAL}/edit`);
    form.unsaved?.begin();
    record.changeCurrencyId('gbp');
    const enterAmount = () => sendAsColleague('PUT', DEAL, { best_case: 1000 });
    if (device && mode === 'later') await saveLater(device, form, enterAmount);
    else {
      await enterAmount();
      expect(await save(form)).toBe(true);
    }
    expect(showConfirm).not.toHaveBeenCalled();
    const stored = await read(DEAL);
    expect(stored.currency_id).toBe('gbp');
    expect(worthOf(stored, 'best_case')).toBe(1000);
  },
);

test.each(MODES)(
  'a colleague changes another field while the user enters the same number in a new currency, saved %s',
  async (mode) => {
    await start();
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    await sendAsColleague('PUT', DEAL, { best_case: 1000 });
    const { form, record } = await openForm(`${DEAL}/edit`);
    form.unsaved?.begin();
    record.changeCurrencyId('gbp');
    record.set('best_case', 1000);
    const rename = () => sendAsColleague('PUT', DEAL, { name: 'theirs' });
    if (device && mode === 'later') await saveLater(device, form, rename);
    else {
      await rename();
      expect(await save(form)).toBe(true);
    }
    expect(showConfirm).not.toHaveBeenCalled();
    expect(await read(DEAL)).toMatchObject({ name: 'theirs', best_case: 1000, currency_id: 'gbp' });
  },
);

/** What somebody does with a discount of 10 kr. */
const toPercentage = { discount_select: true };
const toEuros = (item: TarvoBean) => item.changeCurrencyId('-99');

/** What the user does, what a colleague does, and the discount and the total afterwards. */
const discountCases: [(item: TarvoBean) => unknown, Attributes, [isPercentage: boolean, ...number[]]][] = [
  [(item) => toEuros(item.set(toPercentage)), { name: 'theirs' }, [true, 10, 90]],
  [toEuros, toPercentage, [true, 10, 90]],
  [toEuros, { discount_amount: 112 }, [false, 10, 90]],
  [(item) => item.set(toPercentage), { discount_amount: 500 }, [true, 10, 1008]],
  [(item) => item.set({ discount_amount: 50 }), toPercentage, [false, 50, 1070]],
];

test.each(MODES.flatMap((mode) => discountCases.map((_case, index) => [index, mode] as const)))(
  'a discount stays a percentage or an amount when two people change the item (%i), saved %s',
  async (index, mode) => {
    const [change, theirs = {}, expected] = discountCases[index] ?? [];
    const isAsked = !('name' in theirs);
    await start();
    showConfirm.mockResolvedValue(true);
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    const item = 'RevenueLineItems/line-item-1';
    const discount = { discount_amount: 10, discount_select: false };
    await sendAsColleague('PUT', item, {
      currency_id: 'sek',
      quantity: 1,
      discount_price: 1120,
      ...discount,
    });
    const { form, record } = await openForm(`${item}/edit`);
    form.unsaved?.begin();
    change?.(record);
    const changeAsColleague = () => sendAsColleague('PUT', item, theirs);
    if (device && mode === 'later') await saveLater(device, form, changeAsColleague);
    else {
      await changeAsColleague();
      expect(await save(form)).toBe(!isAsked);
      if (isAsked) await save(form);
    }
    expect(showConfirm).toHaveBeenCalledTimes(isAsked ? 1 : 0);
    const { discount_amount, discount_select, likely_case } = await read(item);
    expect([discount_select, Number(discount_amount), Number(likely_case)]).toEqual(expected);
  },
);

test('the phone keeps an amount that was entered again with the same number in a new currency', async () => {
  await start();
  const device = await TestDevice.start();
  onTestFinished(() => device.stop());
  const deal = { name: 'Kiosk', account_id: 'account-1', date_closed: '2030-01-01', amount: 100 };
  const id = await create('Opportunities', deal);
  const { form, record } = await openForm(`Opportunities/${id}/edit`);
  form.unsaved?.begin();
  record.changeCurrencyId('gbp');
  record.set('amount', 100);
  const { network } = app;
  onTestFinished(() => void Object.assign(app, { network }));
  Object.assign(app, { network: { type: 'none' } });
  expect(await save(form)).toBe(true);
  const inPounds = { amount: 100, currency_id: 'gbp' };
  expect(await device.layers.storage.records.read('Opportunities', id)).toMatchObject(inPounds);
});

const QUOTE = 'Quotes/quote-1';
const ITEM = 'quoted-item-1';
const GROUP = 'group-of line items-2';

/** What a colleague does to the quote, and what the server then has. */
const deeds: Record<string, [request: Parameters<typeof sendAsColleague>, trace: string]> = {
  'renames it': [['PUT', QUOTE, { name: 'theirs' }], '"name":"theirs"'],
  'changes the price of an item': [['PUT', `Products/${ITEM}`, { discount_price: 7 }], '"discount_price":7,'],
  'renames an item': [['PUT', `Products/${ITEM}`, { name: 'theirs' }], '"name":"theirs"'],
  'renames a group': [['PUT', `ProductBundles/${GROUP}`, { name: 'theirs' }], '"name":"theirs"'],
  'adds an item': [
    ['POST', `ProductBundles/${GROUP}/link/products`, { name: 'theirs', discount_price: 0 }],
    '"name":"theirs"',
  ],
};

const find = (records: TarvoBean[], id: string): TarvoBean => {
  const found = records.find((record) => record.id === id);
  if (!found) throw new Error(`There is no ${id}.`);
  return found;
};

/** What the user does in the form, and what the server then has. */
const entries: Record<string, [enter: (lineItems: QuoteLineItems) => unknown, trace: string]> = {
  'renames it': [({ quote }) => quote.set('name', 'own'), '"name":"own"'],
  'changes a quantity': [({ products }) => find(products, ITEM).set('quantity', 11), '"quantity":11,'],
  'changes the delivery costs': [({ quote }) => quote.set('shipping', 7), '"shipping":7,'],
  'renames a group': [({ groups }) => find(groups, GROUP).set('name', 'own'), '"name":"own"'],
  'removes a group': [(lineItems) => lineItems.removeGroup(find(lineItems.groups, GROUP)), ''],
};

/** Both change the same thing, or the total depends on the changes of both. */
const CONTESTED = [
  'renames it, renames it',
  'changes the price of an item, changes a quantity',
  'changes the price of an item, changes the delivery costs',
  'renames a group, renames a group',
  'renames a group, removes a group',
];

const quoteCases = Object.keys(deeds).flatMap((deed) =>
  Object.keys(entries).map((entry) => [deed, entry] as const),
);

test.each(quoteCases)('a colleague has a quote open and %s, and the user %s', async (deed, entry) => {
  const isAsked = CONTESTED.includes(`${deed}, ${entry}`);
  for (const isMerged of isAsked ? [true, false] : [true]) {
    await start();
    showConfirm.mockResolvedValue(isMerged);
    const { form, record } = await openForm(`${QUOTE}/edit`, { activeTab: 'lineitems' });
    const { parts } = form;
    if (!(parts instanceof QuoteLineItems)) throw new Error('The form has no line items.');
    form.unsaved?.begin();
    const [request, theirs] = deeds[deed] ?? [];
    const [enterInto, own = ''] = entries[entry] ?? [];
    enterInto?.(parts);
    if (request) await sendAsColleague(...request);
    const { result } = await form.save();
    expect([result === 'saved', showConfirm.mock.calls.length]).toEqual([!isAsked, isAsked ? 1 : 0]);
    const shownTotal = Number(record.get('total'));
    if (isAsked) await form.save();

    const stored = await read(QUOTE);
    if (isAsked) expect(stored.total).toBe(shownTotal);
    const quote = JSON.stringify(stored);
    expect(quote.includes(own)).toBe(isMerged || !own);
    if (!isAsked || !isMerged) expect(quote).toContain(theirs);
    expect(quote.includes(GROUP)).toBe(!isMerged || entry !== 'removes a group');
  }
});

test.each([
  ['a line item', false],
  ['a new line item', true],
])("deletes %s after a colleague's version has arrived behind the question", async (_what, isNew) => {
  await start();
  const { form } = await openForm(`${QUOTE}/edit`, { activeTab: 'lineitems' });
  const tapLast = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].at(-1)?.click();
  const count = () => document.querySelectorAll('.qli-item').length;
  await expect.poll(count).toBeGreaterThan(0);
  if (isNew) tapLast('.qli-group__add');
  const before = count();
  showConfirm.mockImplementationOnce(async () => {
    await sendAsColleague('PUT', `Products/${ITEM}`, { name: 'theirs' });
    await form.readStoredRecord({ date_modified: '2030-01-01T00:00:00Z' });
    await expect.poll(() => JSON.stringify(form.model?.getSynced())).toContain('theirs');
    return true;
  });
  tapLast('.qli-item__delete');
  await expect.poll(count).toBe(before - 1);
});

test.each([
  ['a quote', QUOTE, { name: 'theirs' }, 0],
  ['a quote with the same text', 'ProductBundleNotes/comment-1', { description: 'theirs' }, 1],
])('a version of %s arrives while the text of a comment is edited above the form', async (...row) => {
  const [_what, address, theirs, questions] = row;
  await start();
  showConfirm.mockResolvedValue(true);
  const { form } = await openForm(`${QUOTE}/edit`, { activeTab: 'lineitems' });
  await page.getByText('Fits through a door').click();
  const text = page.getByRole('textbox').last();
  await expect.element(text).toHaveValue('Fits through a door of 92 cm.');
  await sendAsColleague('PUT', address, theirs);
  await form.loadData({ forceFetch: true });
  await text.fill('own');
  await page.getByRole('button', { name: 'Done' }).click();
  await form.save();
  expect(showConfirm).toHaveBeenCalledTimes(questions);
  if (questions) await form.save();
  expect(JSON.stringify(await read(QUOTE))).toContain('"description":"own"');
});

test('a line item without a product from the catalog is deleted without a question', async () => {
  await start();
  await sendAsColleague('PUT', `Products/${ITEM}`, { product_template_id: '', name: 'Advice' });
  const { form } = await openForm(`${QUOTE}/edit`, { activeTab: 'lineitems' });
  const { parts } = form;
  if (!(parts instanceof QuoteLineItems)) throw new Error('The form has no line items.');
  const item = find(parts.products, ITEM);
  parts.removeItem(item);
  expect((await form.save()).result).toBe('saved');
  expect(JSON.stringify(await read(QUOTE))).not.toContain(ITEM);
});

test.each(MODES)(
  'the total of a line item follows from the quantity of the user and the price of a colleague, saved %s',
  async (mode) => {
    await start();
    showConfirm.mockResolvedValue(true);
    const device = mode === 'without offline mode' ? undefined : await TestDevice.start();
    onTestFinished(() => device?.stop());
    const { form, record } = await openForm('RevenueLineItems/line-item-1/edit');
    form.unsaved?.begin();
    record.set('quantity', 4);
    const changePrice = () => sendAsColleague('PUT', 'RevenueLineItems/line-item-1', { discount_price: 100 });
    if (device && mode === 'later') await saveLater(device, form, changePrice);
    else {
      await changePrice();
      await form.save();
      expect(Number(record.get('likely_case'))).toBe(400);
      await form.save();
    }
    expect(Number((await read('RevenueLineItems/line-item-1')).likely_case)).toBe(400);
  },
);

test('the changes of a colleague arrive while an amount is being typed', async () => {
  await start();
  const id = await create('Accounts', { name: 'Mill', currency_id: 'usd', annual_revenue: 500 });
  const { form, record } = await openForm(`Accounts/${id}/edit`);
  type('annual_revenue', '4');
  await sendAsColleague('PUT', `Accounts/${id}`, { website: 'theirs' });
  await form.readStoredRecord({ date_modified: '2030-01-01T00:00:00Z' });
  expect(record.get('website')).toBe('theirs');
  await form.save();
  expect(await read(`Accounts/${id}`)).toMatchObject({ annual_revenue: '4', website: 'theirs' });
});
