import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { getDuration, getPeriod, takeProduct } from './service-period';

beforeEach(() => {
  startApp();
});

const year = {
  service: true,
  service_start_date: '2024-03-01',
  service_duration_value: 1,
  service_duration_unit: 'year',
};

test.each<[string, Attributes, Attributes]>([
  ['a year ends the day before', year, { service_end_date: '2025-02-28' }],
  ['an add-on to another service keeps its dates', { ...year, add_on_to_id: 'p1' }, {}],
  ['two typed years end later', { ...year, service_duration_value: '2' }, { service_end_date: '2026-02-28' }],
  ['an invalid duration is ignored', { ...year, service_duration_value: 'long' }, {}],
  [
    'a product uses its purchase date',
    { ...year, service: false, date_closed: '2024-05-05' },
    { service_start_date: '2024-05-05', service_end_date: '2024-05-05' },
  ],
])('%s', (_rule, item, dates) => {
  expect(getPeriod(item)).toEqual(dates);
});

test('a service runs for years, unless another unit was chosen', () => {
  expect([getDuration({ service: true }), getDuration(year)]).toEqual([
    { service_duration_unit: 'year' },
    {},
  ]);
});

test('an item takes the values of its product, but keeps an existing name', () => {
  const item = app.data.createBean('PurchasedLineItems', { name: 'Big oven', date_closed: '2024-05-05' });
  takeProduct(item, { name: 'Oven', discount_price: 90 });
  expect(item.attributes).toMatchObject({
    name: 'Big oven',
    discount_price: 90,
    service_end_date: '2024-05-05',
  });
});
