import { difference, remove, sumBy } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { FetchPromise } from '../../framework/api/fetch-promise';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { listOf, membersOf, recordsOf } from '../../framework/utils/members';
import { readDevice, restart, startOnPhone } from '../drafts/test-phone';
import {
  openForm,
  read,
  sendAsColleague,
  showConfirm,
  startWithServer,
  waitForForm,
} from '../edit/test-server-form';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';
import { actionButtons } from './action-buttons';

/*
 * The buttons of the sample company, as its administrator has set them up and with other settings.
 */

let network: FaultyNetwork;

beforeEach(async () => {
  network = await startWithServer('buttons', opportunityForm, quotes);
});

interface Button {
  address: string;
  button: string;
  label: string;
}

interface Step {
  actionType?: string;
  properties?: Attributes;
}

/** Changes the settings of a button with a single step. */
function configure(
  address: string,
  button: string,
  { actionType, properties }: Step,
  name = 'next_steps',
): void {
  const [module = ''] = address.split('/');
  const { options } = app.metadata.getField({ module, name }) ?? {};
  const { actions } = membersOf(membersOf(membersOf(options).buttons)[button]);
  const [step = {}] = listOf(Object.values(membersOf(actions)));
  Object.assign(step, actionType && { actionType });
  Object.assign(membersOf(step.properties), properties);
}

function removeFromForm(field: string): void {
  const [panel] = app.metadata.getView('Opportunities', 'edit')?.panels ?? [];
  remove(panel?.fields ?? [], (each) => membersOf(each).name === field);
}

const listIds = async (module: string) =>
  recordsOf(await read(module, { fields: 'id', max_num: 1000 })).map(({ id }) => String(id));

/** Taps a button of the record on the screen, and waits for its steps. If that opens a form, saves it. */
async function press(label: string, opensForm = false): Promise<void> {
  const run = vi.spyOn(actionButtons, 'handleButtonActions').mockClear();
  await page.getByRole('button', { name: label, exact: true }).click();
  await expect.poll(() => run.mock.results).toHaveLength(1);
  await run.mock.results[0]?.value;
  if (opensForm) expect((await (await waitForForm()).form.save()).result).toMatch(/^(saved|unchanged)$/);
}

/** The currencies of a record and its line items, what it is worth in euros, and the sum of its prices in euros. */
function weigh(record: Attributes): [currencies: string, worth: number, prices: number] {
  const toEuros = ({ currency_id }: Attributes, amount: unknown) =>
    Math.round(Number(app.currency.convertToBase(amount, String(currency_id))));
  const groups = recordsOf(record.bundles);
  const items = groups.flatMap((group) => recordsOf(group.product_bundle_items));
  const prices = items.filter(({ discount_price }) => discount_price);
  const currencies = [record, ...groups, ...prices].map(({ currency_id }) => currency_id);
  return [
    [...new Set(currencies)].join(),
    toEuros(record, record.amount ?? record.total),
    sumBy(prices, (item) => toEuros(item, item.discount_price)),
  ];
}

const set = (name: string, value: unknown) => ({ [name]: { fieldName: name, value: { [name]: value } } });
const change = { actionType: 'update-record', properties: { fieldsToBeUpdated: set('currency_id', 'usd') } };
const deal = { address: 'Opportunities/opportunity-30', button: 'followUp', label: 'Follow-up deal' };
const quote = { address: 'Quotes/quote-2', button: 'dollars', label: 'Copy in dollars' };

const conversions: [what: string, Button, Step, currency: string][] = [
  ['a follow-up deal', deal, {}, '-99'],
  ['a copied quote', quote, {}, 'usd'],
  ['a changed quote', quote, change, 'usd'],
  ['a changed deal', deal, change, 'usd'],
];

test.each(conversions.flatMap((row) => [true, false].map((opensForm) => [...row, opensForm] as const)))(
  '%s keeps its worth in another currency',
  async (_what, { address, button, label }, { actionType, properties }, currency, opensForm) => {
    const [module = ''] = address.split('/');
    configure(address, button, {
      actionType,
      properties: { autoCreate: !opensForm, autoSave: !opensForm, ...properties },
    });
    const [, ...worth] = weigh(await read(address));
    // Tapping the button again creates another record, or changes nothing.
    for (const _tap of [1, 2]) {
      const before = await listIds(module);
      app.controller.navigate(address);
      await press(label, opensForm);
      const [created] = difference(await listIds(module), before);
      expect(weigh(await read(created ? `${module}/${created}` : address))).toEqual([currency, ...worth]);
    }
  },
);

const start = { ...set('date_start', '2027-03-31 10:00'), ...set('duration_minutes', 45) };

test.each([
  ['a call', { module: 'Calls', link: 'calls', attributes: start }, { date_end: '2027-03-31T10:45:00Z' }],
  [
    'a line item',
    { module: 'RevenueLineItems', link: 'revenuelineitems', attributes: set('likely_case', 9) },
    { commit_stage: 'upside' },
  ],
  ['a deal', { module: 'Opportunities', link: '' }, { currency_id: 'usd' }],
  [
    'a quote',
    { module: 'Quotes', link: 'quotes', attributes: set('date_quote_expected_closed', '2027-03-31') },
    { taxrate_id: 'tax-rate-1', billing_address_city: 'Gothenburg' },
  ],
])(
  '%s that a button creates has the same values with and without a form',
  async (_what, target, expected) => {
    vi.spyOn(app.user, 'getPreference').mockImplementation((name) =>
      name === 'currency_id' ? 'usd' : undefined,
    );
    for (const autoCreate of [true, false]) {
      configure(deal.address, deal.button, {
        properties: { mustLinkRecord: Boolean(target.link), ...target, autoCreate },
      });
      const before = await listIds(target.module);
      app.controller.navigate(deal.address);
      await press(deal.label, !autoCreate);
      const [created] = difference(await listIds(target.module), before);
      expect(await read(`${target.module}/${created}`)).toMatchObject(expected);
    }
  },
);

test.each([
  ['a colleague has changed an amount', quote, () => sendAsColleague('PUT', quote.address, { shipping: 0 })],
  ['a colleague was faster', deal, () => sendAsColleague('PUT', deal.address, { currency_id: 'chf' }), 1],
  ['the connection has broken off', quote, () => network.failWrite('cut off', 1), 1],
])(
  'a button gives a whole record another currency after %s',
  async (_what, { address, button, label }, disturb, failures = 0) => {
    configure(address, button, { ...change, properties: { ...change.properties, autoSave: true } });
    app.controller.navigate(address);
    await expect.element(page.getByRole('button', { name: label })).toBeVisible();
    await disturb();
    const [, ...worth] = weigh(await read(address));
    for (let count = 0; count <= failures; count += 1) {
      await press(label);
      const [currency] = weigh(await read(address));
      expect(currency === 'usd').toBe(count === failures);
    }
    expect(weigh(await read(address))).toEqual(['usd', ...worth]);
  },
);

test('a deal that a button marks as won takes its open line items along, as its form says', async () => {
  app.controller.navigate(deal.address);
  const openItems = async () => {
    const items = await read(`${deal.address}/link/revenuelineitems`, { fields: 'sales_stage' });
    return recordsOf(items).filter(({ sales_stage }) => sales_stage !== 'Closed Won').length;
  };
  const getBox = () =>
    page.getByRole('checkbox', { name: 'Change it here and in the open line items' }).last();
  await page.getByRole('button', { name: 'Won', exact: true }).click();
  const { form, record } = await waitForForm();
  await expect.element(getBox()).toBeChecked();
  expect(record.get('probability')).toBe('100');
  await getBox().click();
  expect(record.attributes).toMatchObject({ sales_stage: 'Proposal', sales_stage_cascade: '' });
  expect(await form.save()).toMatchObject({ result: 'unchanged' });
  await page.getByRole('button', { name: 'Won', exact: true }).click();
  await expect.element(getBox()).toBeChecked();
  expect(await openItems()).toBe(1);
  expect(await (await waitForForm()).form.save()).toMatchObject({ result: 'saved' });
  expect(await openItems()).toBe(0);
});

test.each([
  ['at once', () => configure(deal.address, 'won', { properties: { autoSave: true } }), false],
  ['in a form without the stage', () => removeFromForm('sales_stage'), true],
])('a deal that a button marks as won %s takes its open line items along, too', async (...row) => {
  const [_case, prepare, opensForm] = row;
  prepare();
  app.controller.navigate(deal.address);
  await press('Won', opensForm);
  const items = await read(`${deal.address}/link/revenuelineitems`, { fields: 'sales_stage' });
  expect(recordsOf(items).map(({ sales_stage }) => sales_stage)).toEqual(['Closed Won']);
});

test.each([
  ['changed its next step', {}, { next_step: 'Call' }, 0],
  ['lost it', {}, { sales_stage: 'Closed Lost' }, 1],
  ['lost it again', { sales_stage: 'Closed Won' }, { sales_stage: 'Closed Lost' }, 1],
])('a button marks a deal as won in its form after a colleague has %s', async (...row) => {
  const [_deed, before, theirs, questions] = row;
  for (const isReplaced of [false, true]) {
    showConfirm.mockReset().mockResolvedValue(isReplaced);
    await sendAsColleague('PUT', deal.address, { sales_stage: 'Proposal', ...before });
    app.controller.navigate(deal.address);
    await expect.element(page.getByRole('button', { name: 'Won', exact: true })).toBeVisible();
    await sendAsColleague('PUT', deal.address, theirs);
    await page.getByRole('button', { name: 'Won', exact: true }).click();
    const { form } = await waitForForm();
    await form.save();
    if (questions) {
      // The device has stored the deal meanwhile, so the form loads it again.
      await form.loadData({ forceFetch: true });
      await form.save();
    }
    expect(showConfirm).toHaveBeenCalledTimes(questions);
    const own = isReplaced || !questions ? { sales_stage: 'Closed Won' } : {};
    expect(await read(deal.address)).toMatchObject({ ...theirs, ...own });
  }
});

test.each([
  ['lost it', { sales_stage: 'Closed Lost' }, { sales_stage: 'Closed Lost' }],
  ['changed its type', { opportunity_type: 'Existing' }, { sales_stage: 'Closed Won', probability: 90 }],
])('a button with several steps changes a deal after a colleague has %s', async (deed, theirs, expected) => {
  const { options } = app.metadata.getField({ module: 'Opportunities', name: 'next_steps' }) ?? {};
  const { won } = membersOf(membersOf(options).buttons);
  const steps = [set('next_step', 'Celebrate'), set('sales_stage', 'Closed Won'), set('probability', 90)];
  const actions = steps.map((fieldsToBeUpdated, orderNumber) => ({
    ...{ id: `${deed} ${orderNumber}`, orderNumber, actionType: 'update-record' },
    properties: { fieldsToBeUpdated, autoSave: true },
  }));
  Object.assign(membersOf(won), { actions });
  await sendAsColleague('PUT', deal.address, { sales_stage: 'Proposal', opportunity_type: 'New' });
  app.controller.navigate(deal.address);
  await expect.element(page.getByRole('button', { name: 'Won', exact: true })).toBeVisible();
  await sendAsColleague('PUT', deal.address, theirs);
  await press('Won');
  expect(await read(deal.address)).toMatchObject({ next_step: 'Celebrate', ...theirs, ...expected });
});

/** The letters of a case, how often it mentions a letter, and its status. */
async function getCase() {
  const { description, status } = await read('Cases/case-1');
  const notes = String(description).split('We have sent a letter.').length - 1;
  return { letters: (await listIds('DocumentMerges')).length, notes, status };
}

const failOnServer = (fault: object) =>
  fetch('/_servers/buttons/_sample/faults', { method: 'POST', body: JSON.stringify(fault) });

async function pressMore(label: string): Promise<void> {
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Cases/case-1');
  await page.getByRole('button', { name: 'More steps' }).click();
  await press(label);
}

test.each([
  // The user knows that the first letter may exist. The app finds the other changes on the server.
  [
    'answer lost',
    [
      [1, 0, 'New'],
      [2, 1, 'Closed'],
      [3, 2, 'Closed'],
    ],
  ],
  [
    'refused',
    [
      [0, 0, 'New'],
      [1, 0, 'New'],
      [1, 1, 'Closed'],
    ],
  ],
] as const)('a button with several steps goes on after "%s", also after a sync', async (fault, states) => {
  await sendAsColleague('PUT', 'Cases/case-1', { status: 'New' });
  const before = await getCase();
  vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  network.failEachOnce(fault);
  for (const [letters, notes, status] of states) {
    await pressMore('Send a letter and close');
    expect(await getCase()).toMatchObject({
      letters: before.letters + letters,
      notes: before.notes + notes,
      status,
    });
  }
});

test.each([
  ['has made a letter', { method: 'PUT', path: 'Cases/*' }, 'We have sent a letter', [1]],
  // The app tells the user where to look before it makes another one.
  ['has asked for a letter', { path: 'DocumentMerge/merge' }, 'merge document-template-1', [0, 1]],
])('a button that %s goes on after the phone has closed the app', async (...row) => {
  const [_what, request, noted, letters] = row;
  await startOnPhone('buttons');
  vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  const before = await getCase();
  await failOnServer({ ...request, silent: true, times: 1 });
  void pressMore('Send a letter and close');
  await expect.poll(readDevice).toContain(noted);
  await restart();
  vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  for (const count of letters) {
    await pressMore('Send a letter and close');
    expect((await getCase()).letters - before.letters).toBe(count);
    const alerts = document.querySelector('#alerts')?.textContent;
    expect(alerts?.includes('may have done it')).toBe(!count);
  }
  expect(await getCase()).toMatchObject({ notes: 1, status: 'Closed' });
  await expect.poll(readDevice).toBe('[[]]');
});

test('a button that has failed does the rest with the next tap, and begins again with the one after that', async () => {
  await sendAsColleague('PUT', 'Cases/case-1', { status: 'New', description: 'It hums.' });
  vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  const before = await getCase();
  // The first change arrives, the second one doesn't.
  const change = { method: 'PUT', path: 'Cases/*', times: 1 };
  for (const fault of [{ delay: 1 }, { status: 500 }]) await failOnServer({ ...change, ...fault });
  const done = [expect.stringContaining('under Document Merges'), 'You successfully updated the record'];
  for (const [letters, notes, status, leftOut] of [
    [1, 1, 'New', undefined],
    [1, 1, 'Closed', done],
    [2, 2, 'Closed', undefined],
  ] as const) {
    app.alert.dismiss('button_rest');
    await pressMore('Send a letter and close');
    expect(await getCase()).toMatchObject({ letters: before.letters + letters, notes, status });
    expect(app.alert.get('button_rest')?.options.list).toEqual(leftOut);
  }
});

test('a button that is still running does nothing twice if the user opens the record again and taps it', async () => {
  await sendAsColleague('PUT', 'Cases/case-1', { status: 'New' });
  vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  const before = await getCase();
  await failOnServer({ method: 'POST', path: 'DocumentMerge/merge', delay: 3000, times: 1 });
  const run = vi.spyOn(actionButtons, 'handleButtonActions').mockClear();
  const first = pressMore('Send a letter and close');
  await expect.poll(() => run.mock.results).toHaveLength(1);
  await pressMore('Send a letter and close');
  await first;
  expect(await getCase()).toMatchObject({ letters: before.letters + 1, status: 'Closed' });
});

test.each([
  ['another one', { next_step: 'Call' }, 0],
  ['the same one', { opportunity_type: 'Existing' }, 1],
])('a colleague changes %s while the server calculates what a button enters in the form', async (...row) => {
  const [_which, theirs, questions] = row;
  const { form, record } = await openForm(`${deal.address}/edit`);
  form.unsaved?.begin();
  const calculate = async () => {
    await sendAsColleague('PUT', deal.address, theirs);
    await form.loadData({ forceFetch: true });
    return { opportunity_type: 'Renewal' };
  };
  vi.spyOn(app.api, 'callAsync').mockImplementationOnce(
    () => new FetchPromise((resolve) => resolve(calculate())),
  );
  const fieldsToBeUpdated = { type: { fieldName: 'opportunity_type', isCalculated: true, formula: '' } };
  const action = { id: 'a', orderNumber: 0, actionType: 'update-record', properties: { fieldsToBeUpdated } };
  await actionButtons.Actions['update-record']?.handler(action, { model: record, view: form });
  expect(record.get('opportunity_type')).toBe('Renewal');
  showConfirm.mockReset();
  await form.save();
  expect(showConfirm).toHaveBeenCalledTimes(questions);
});

test.each([
  ['Opportunities', { sales_stage: 'Prospecting', probability: 10 }],
  ['Tasks', { priority: 'Medium' }],
])('a new record of %s that starts with the values of a case keeps its other defaults', async (...row) => {
  const [module, defaults] = row;
  configure('Cases/case-1', 'offer', { properties: { module } }, 'more_steps');
  app.controller.navigate('Cases/case-1');
  await page.getByRole('button', { name: 'More steps' }).click();
  await page.getByRole('button', { name: 'Offer a new machine' }).click();
  const { form, record } = await waitForForm();
  expect(await form.save()).toMatchObject({ result: 'saved' });
  const { name } = await read('Cases/case-1');
  expect(await read(`${module}/${record.id}`)).toMatchObject({ name, ...defaults });
});
