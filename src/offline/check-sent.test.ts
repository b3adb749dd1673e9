import { expect, test } from 'vitest';
import { app } from '../framework/app';
import { findUnsentDocument } from './check-sent';

test('documents can still be mailed and signed when the database of the device fails', async () => {
  const findUnsent = () => Promise.reject(new Error('disk I/O error'));
  Object.assign(app, { offline: { storage: { log: { findUnsent } } } });
  expect(await findUnsentDocument(['d1'])).toBeUndefined();
});
