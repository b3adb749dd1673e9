import { intersection } from 'lodash-es';
import { askFields } from '../../app/field-rules/questions';
import { AwaitedValues } from '../../fields/relate/awaited-values';
import { readPopulateList } from '../../framework/records/populate-list';
import type { EditView } from '../edit/edit-view';

const ADDRESSES = ['billing_address', 'shipping_address'].map((address) =>
  ['city', 'country', 'postalcode', 'state', 'street'].map((line) => `${address}_${line}`),
);

/** Copies the addresses of the customer to the quote in a form, except those that the user has begun to enter. */
export function takeAddresses(form: EditView, enteredFields: string[] = []): void {
  const { model: quote } = form;
  const id = String(quote?.get('billing_account_id') ?? '');
  const fields = ADDRESSES.filter((lines) => !intersection(lines, enteredFields).length).flat();
  if (!quote || !id || !fields.length) return;
  new AwaitedValues(form, quote, {
    purpose: 'addresses',
    populations: readPopulateList(fields),
    ask: (missing) => askFields('Accounts', id, missing),
    isChosenFor: (name) =>
      quote.get(name.startsWith('billing') ? 'billing_account_id' : 'shipping_account_id') === id,
    take: (values) => {
      quote.set(values);
      for (const name of Object.keys(values)) quote.trigger('default:taken', name);
    },
  }).ask();
}
