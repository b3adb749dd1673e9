import { range } from 'lodash-es';
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { type LogRow, SyncActions } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';

const deal = { id: 'o1', name: 'Oven', currency_id: '-99', amount: 260 };
const contact = { id: 'c1', last_name: 'Lee', account_id: 'a1' };

test.each<[what: string, address: string, answer: object, module: string]>([
  ['a deal', 'Opportunities/o1', deal, 'RevenueLineItems'],
  ['the list of deals', 'Opportunities', { records: [deal] }, 'RevenueLineItems'],
  ['the list of the records themselves', 'Accounts', { records: [{ id: 'a1', name: 'Quay' }] }, 'Accounts'],
  ['a contact, which shows values of its account', 'Contacts/c1', contact, 'Accounts'],
  ['a deal whose total the device does not know', 'Opportunities/o1', { ...deal, amount: null }, 'Notes'],
  ['the record itself', 'Cases/a1', { id: 'a1', name: 'Leak' }, 'Cases'],
])('%s loads again, once for many changes that it depends on', async (_what, address, answer, module) => {
  const network = startScreens();
  const countLoads = () => network.sent.filter(({ url }) => url.includes(address)).length;
  const send = (_tx_bean_module: string, _tx_bean_id: string) =>
    app.events.trigger('offline:tx:success', {
      tx: { _tx_bean_module, _tx_bean_id } as LogRow,
    });
  app.controller.navigate(address);
  await network.answer(address, answer);
  if (module !== 'Notes') send('Notes', 'n1');
  expect(countLoads()).toBe(0);
  for (const _change of range(50)) send(module, 'a1');
  await expect.poll(countLoads).toBe(1);
});

test('a deal loads again, once, after its line items turned out to be deleted already', async () => {
  const network = startScreens();
  app.controller.navigate('Opportunities/o1');
  await network.answer('Opportunities/o1', deal);
  for (const id of ['r1', 'r2']) {
    app.data.createBean('RevenueLineItems', { id, opportunity_id: 'o1' }).destroy({ wait: true });
    await network.answer(`RevenueLineItems/${id}`, { error: 'not_found' }, 404);
  }
  await network.answer('Opportunities/o1', deal);
  expect(network.log.filter((line) => line.includes('Opportunities/o1'))).toEqual([]);
});

test('a list on show gets the other events of a series as soon as the server has created them', async () => {
  const network = startScreens();
  const getNames = () => [...document.querySelectorAll('article')].map(({ dataset }) => dataset.id);
  const answer = (...ids: string[]) =>
    network.answer('/Meetings?', { records: ids.map((id) => ({ id, name: 'Tasting' })), next_offset: -1 });
  const rule = { repeat_type: { before: null, after: 'Weekly' } };
  const row = { _tx_action: SyncActions.CREATE, _tx_bean_module: 'Meetings', _tx_bean_id: 'm1' };
  app.controller.navigate('Meetings');
  await answer('m1');
  await expect.poll(getNames).toEqual(['m1']);
  app.events.trigger('offline:tx:success', {
    tx: { ...row, _tx_updated_fields: rule } as Partial<LogRow> as LogRow,
  });
  await answer('m1', 'm2');
  await expect.poll(getNames).toEqual(['m1', 'm2']);
});

test('a record only counts its related records again, in the tab that is open', async () => {
  const network = startScreens();
  const countLoads = (part: string) => network.sent.filter(({ url }) => url.includes(part)).length;
  const send = (parentId: string) => {
    const tx = { _tx_bean_id: 'n1', _tx_updated_fields: { parent_id: { before: null, after: parentId } } };
    app.events.trigger('offline:tx:success', {
      tx: { _tx_bean_module: 'Notes', ...tx } as unknown as LogRow,
    });
  };
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour' });
  document.querySelectorAll<HTMLElement>('.tab')[1]?.click();
  await network.answer('bulk', []);
  send('a2');
  send('a1');
  await expect.poll(() => countLoads('bulk')).toBe(1);
  expect(countLoads('Accounts/a1')).toBe(0);
});
