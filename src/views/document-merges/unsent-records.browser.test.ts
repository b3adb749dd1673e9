import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TestDevice } from '../edit/simulation/test-device';
import { openForm, startWithServer } from '../edit/test-server-form';
import quotes from '../quotes';
import type { QuoteLineItems } from '../quotes/quote-line-items';
import { performDocMerge } from './merge-document';

const KEPT = [
  ...['Accounts', 'Contacts', 'Opportunities'],
  ...['Quotes', 'ProductBundles', 'Products', 'ProductBundleNotes'],
];

test.each<
  [
    what: string,
    subject: string,
    change: (quote: TarvoBean, items: QuoteLineItems) => unknown,
    changed?: string,
  ]
>([
  ['name', 'Quotes/quote-1', (quote) => quote.set('name', 'Ovens')],
  ['quantity', 'Quotes/quote-1', (_quote, { products: [oven] }) => oven?.set('quantity', 77)],
  [
    'number of line items',
    'Quotes/quote-1',
    (_quote, items) => items.products[0] && items.removeItem(items.products[0]),
  ],
  [
    'customer',
    'Quotes/quote-1',
    (account) => account.set('billing_address_street', 'Quay 1'),
    'Accounts/account-1',
  ],
  [
    'contact',
    'Opportunities/opportunity-1',
    (contact) => contact.set('title', 'Cook'),
    'Opportunities/opportunity-1/link/contacts/contact-1',
  ],
])('no letter is made from a record while its new %s waits on the phone', async (...row) => {
  const [_what, subject, change, changed = subject] = row;
  const network = await startWithServer('unsentRecords', quotes);
  const device = await TestDevice.start(KEPT);
  const [module = '', id] = subject.split('/');
  const letterFor = app.data.createBean(module, { id });
  await letterFor.fetchAsync({ view: 'detail' });
  const { form, record } = await openForm(`${changed}/edit`);
  form.unsaved?.begin();
  change(record, form.parts as QuoteLineItems);
  const connection = app.network;
  Object.assign(app, { network: { type: 'none' } });
  expect(await form.save()).toEqual({ result: 'saved' });
  Object.assign(app, { network: connection });

  const merge = () => performDocMerge(letterFor, 'merge', { file_ext: 'docx' });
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
