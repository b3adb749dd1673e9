import { beforeEach, expect, test } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { type LogRow, SyncActions } from '../sql/log-row';
import { reloadSeries } from './series-lists';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

test('a list on show gets the other events of a series as soon as the server has created them', async () => {
  const getNames = () => [...document.querySelectorAll('article')].map(({ dataset }) => dataset.id);
  const answer = (...ids: string[]) =>
    network.answer('/Meetings?', { records: ids.map((id) => ({ id, name: 'Tasting' })), next_offset: -1 });
  const rule = { repeat_type: { before: null, after: 'Weekly' } };
  const row = { _tx_action: SyncActions.CREATE, _tx_bean_module: 'Meetings', _tx_bean_id: 'm1' };
  app.controller.navigate('Meetings');
  await answer('m1');
  await expect.poll(getNames).toEqual(['m1']);
  reloadSeries({ tx: { ...row, _tx_updated_fields: rule } as Partial<LogRow> as LogRow });
  await answer('m1', 'm2');
  await expect.poll(getNames).toEqual(['m1', 'm2']);
});
