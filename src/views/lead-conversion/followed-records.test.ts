import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { FollowedRecords } from './followed-records';

beforeEach(() => {
  startApp();
});

test('keeps nothing of the record that was chosen before, and what the user has entered', () => {
  const deal = app.data.createBean('Opportunities', { description: 'From the lead' });
  const followed = new FollowedRecords();
  const mapping = { account_id: 'id', account_name: 'name', description: 'description' };
  const choose = (values: Attributes) =>
    followed.follow(app.data.createBean('Accounts', values), deal, mapping);
  const mill = { id: 'a1', name: 'Mill', description: 'Closed on Mondays' };

  expect(choose(mill)).toBe(true);
  expect(deal.attributes).toMatchObject({ account_id: 'a1', description: 'Closed on Mondays' });
  expect(choose({ name: 'Mill' }), 'a new account with the same name').toBe(true);
  expect(deal.attributes).toMatchObject({ account_name: 'Mill', description: 'From the lead' });
  expect(deal.get('account_id')).toBeUndefined();

  choose(mill);
  const items = [{ account_id: 'a1', account_name: 'Mill' }, { account_id: 'a3' }];
  deal.set({ description: 'Entered', revenuelineitems: { create: items } });
  expect(choose(mill), 'the user only returns').toBe(false);
  choose({ id: 'a2', name: 'Bakery' });
  const account = { account_id: 'a2', account_name: 'Bakery' };
  expect(deal.attributes).toMatchObject({ ...account, description: 'Entered' });
  expect(deal.get('revenuelineitems')).toEqual({ create: [account, { account_id: 'a3' }] });
});
