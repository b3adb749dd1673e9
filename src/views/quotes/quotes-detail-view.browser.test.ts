import { beforeEach, expect, test, vi } from 'vitest';
import type { RequestHandle } from '../../framework/api/record-requests';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LogRow } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import quotes from '.';
import { convertToOpportunity } from './conversions';
import { quote } from './test-quote';

let network: FakeNetwork;
const showConfirm = vi.fn(async () => true);

beforeEach(async () => {
  network = startScreens();
  enterArea(quotes);
  app.dialogs.showConfirm = showConfirm.mockClear();
  app.controller.navigate('Quotes/q1');
  await network.answer('Quotes/q1', quote);
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
});

const readRows = () =>
  [...document.querySelectorAll('.qli-summary')].map((group) => [
    group.querySelector('h2')?.textContent ?? '',
    ...[...group.querySelectorAll('.qli-row')].map((row) =>
      [row.querySelector('.qli-item__number'), row.querySelector('bdi')]
        .map((part) => part?.textContent)
        .join(' '),
    ),
  ]);

/** Opens the menu of a line item and selects an entry. */
function choose(id: string, index: number): void {
  app.dialogs.showActionSheet = async (_labels, options) => {
    options?.onSelectCb?.(index);
    return index;
  };
  document.querySelector<HTMLElement>(`[data-model-id="${id}"] .qli-item__menu`)?.click();
}

test('numbers line items within their groups, but not comments', () => {
  expect(readRows()).toEqual([
    ['', '1 Oven', ' Oak', '2 Chair'],
    ['Extras', '1 Table'],
  ]);
  expect(document.querySelector('.qli-row__values')?.textContent).toContain('1.00');
});

test('shows the total discount also as a percentage', () => {
  expect(document.querySelector('.qli-sums')?.textContent).toContain('Discount (5.00%)');
});

test('hides prices and totals that the user may no longer see', async () => {
  const readText = (selector: string) => document.querySelector(selector)?.textContent ?? '';
  const readPrices = () => [readText('.qli-row__values'), readText('.qli-sum--total')].join();
  expect(readPrices()).toMatch(/100\.00.*300\.00/s);
  const fields = { discount_price: { read: 'no' }, total: { read: 'no' } };
  app.user.getAcls = () => ({ Products: { fields }, Quotes: { fields } });
  choose('Table', 1);
  await network.answer('Products/Table', {});
  await network.answer('Quotes/q1', quote);
  expect(readText('.qli-row__values')).toContain('1.00');
  expect(readPrices()).not.toMatch(/[13]00\.00/);
});

test('says which totals are unknown', async () => {
  app.controller.layoutManager
    .getRecordLayout()
    ?.model?.set({ tax: null, total: null, _awaited_fields: ['tax', 'total'] });
  const readTotals = () =>
    [...document.querySelectorAll('.qli-sums output')].map((output) => output.textContent);
  const unknown = '(not calculated yet)';
  await expect.poll(readTotals).toEqual(['€0.00', '€300.00', unknown, '€0.00', unknown]);
});

test.each([
  ['its line items', [], undefined, 'LBL_RECORD_NOT_STORED'],
  [
    'those of a group',
    [{ _module: 'ProductBundles', _link: 'product_bundles', id: 'g1' }],
    -1,
    'LBL_RECORD_NOT_STORED',
  ],
  ['only other values', [], -1, 'LBL_MOBILE_NO_LINE_ITEMS'],
])(
  'says whether the phone lacks the line items of a quote, if it lacks %s',
  async (_what, records, next_offset, label) => {
    const record = app.controller.layoutManager.getRecordLayout()?.model;
    const request = { serverNews: Promise.resolve({ part: 'missing' }) } as RequestHandle;
    vi.spyOn(TarvoBean.prototype, 'getFetchRequest').mockReturnValue(request);
    const groups = record?.getRecords('bundles');
    groups?.reset(records);
    Object.assign(groups ?? {}, { next_offset });
    record?.trigger('sync', record, {}, { method: 'read' });
    const getNotice = () => document.querySelector('.qli-summary__empty')?.textContent;
    await expect.poll(getNotice).toBe(app.lang.get(label));
  },
);

test('deleting a line item loads the quote with its new totals', async () => {
  choose('Table', 1);
  await network.answer('Products/Table', {});
  await network.answer('Quotes/q1', { ...quote, total: 100, bundles: { records: [] } });
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(readRows()).toEqual([]);
  expect(document.querySelector('.qli-sum--total')?.textContent).toContain('100.00');
});

test('shows the new total when the server gets a line item that was changed offline', async () => {
  const tx = { _tx_bean_module: 'Products', _tx_bean_id: 'Table' } as LogRow;
  app.events.trigger('offline:tx:success', { tx });
  await network.answer('Quotes/q1', { ...quote, total: 450 });
  await expect.poll(() => document.querySelector('.qli-sum--total')?.textContent).toContain('450.00');
});

test('opens the form of the quote to edit a line item', async () => {
  choose('Table', 0);
  await network.answer('Quotes/q1', quote);
  expect(document.querySelector('.tab--active')?.textContent).toContain('Line items');
});

test('the list of opportunities loads again after the server has made one from the quote', async () => {
  app.controller.navigate('Opportunities');
  await network.answer('/Opportunities?', { records: [], next_offset: -1 });
  convertToOpportunity(app.data.createBean('Quotes', { id: 'q1' }));
  await network.answer('Quotes/q1/opportunity', { record: { id: 'o1', name: 'Ovens' } });
  await network.answer('Opportunities/o1', { id: 'o1', name: 'Ovens' });
  app.controller.navigate('Opportunities');
  await network.answer('/Opportunities?', { records: [], next_offset: -1 });
});
