import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TestDevice } from '../edit/simulation/test-device';
import { openForm, startWithServer } from '../edit/test-server-form';
import quotes from '../quotes';
import { QuoteLineItems } from '../quotes/quote-line-items';
import { performDocMerge } from './merge-document';

test.each<[what: string, change: (quote: TarvoBean, items: QuoteLineItems) => unknown]>([
  ['name', (quote) => quote.set('name', 'Ovens')],
  ['quantity', (_quote, { products: [oven] }) => oven?.set('quantity', 77)],
  ['number of line items', (_quote, items) => items.products[0] && items.removeItem(items.products[0])],
])('no letter is made from a quote while its new %s waits on the phone', async (_what, change) => {
  const network = await startWithServer('unsentRecords', quotes);
  const device = await TestDevice.start();
  const { form, record } = await openForm('Quotes/quote-1/edit');
  form.unsaved?.begin();
  if (form.parts instanceof QuoteLineItems) change(record, form.parts);
  const connection = app.network;
  Object.assign(app, { network: { type: 'none' } });
  expect(await form.save()).toEqual({ result: 'saved' });
  Object.assign(app, { network: connection });

  const quote = app.data.createBean('Quotes', { id: 'quote-1' });
  const merge = () => performDocMerge(quote, 'merge', { file_ext: 'docx' });
  const faults = '/_servers/unsentRecords/_sample/faults';
  await fetch(faults, { method: 'POST', body: JSON.stringify({ path: '*', status: 503 }) });
  expect(await merge()).toBe(false);
  expect(document.querySelector('#alerts')?.textContent).toContain('among the waiting changes');
  expect(network.writes).not.toContain('POST DocumentMerge/merge');
  await fetch(faults, { method: 'DELETE' });
  await merge();
  expect(network.writes.at(-1)).toBe('POST DocumentMerge/merge');
  expect(await device.readLog()).toBe('[[]]');
  device.stop();
});
