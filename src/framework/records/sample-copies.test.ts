import { expect, test } from 'vitest';
import { startApp } from '../../test-app';
import { app } from '../app';

test.each([
  ['Cases', { is_escalated: true, resolved_datetime: '2026-05-04T08:00:00Z' }],
  ['Purchases', { start_date: '2026-05-04', end_date: '2027-05-03' }],
  ['Documents', { filename: 'offer.pdf', file_mime_type: 'application/pdf', file_size: 9 }],
])('a copy of one of the sample %s starts without what the server knows of the original', (module, known) => {
  startApp();
  const copy = app.data.createBean(module);
  copy.copy(app.data.createBean(module, { id: 'r1', name: 'Oven', ...known }));
  expect(copy.get('name')).toBe('Oven');
  expect(Object.keys(known).filter((name) => copy.get(name))).toEqual([]);
});
