import { intersection, isEmpty, pick } from 'lodash-es';
import { askFields } from '../../app/field-rules/questions';
import { hasAnswerFor } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { type Population, readPopulateList } from '../../framework/records/populate-list';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { EditView } from '../edit/edit-view';
import { TakenValues } from '../edit/taken-values';

const ADDRESSES = ['billing_address', 'shipping_address'].map((address) =>
  ['city', 'country', 'postalcode', 'state', 'street'].map((line) => `${address}_${line}`),
);

/** Tells the addresses apart from other values that the form waits for. */
export const ADDRESS_PURPOSE = 'addresses';

/** Copies the addresses of the customer to the quote in a form, except those that the user has begun to enter. */
export function takeAddresses(form: EditView, enteredFields: string[] = []): void {
  const fields = ADDRESSES.filter((lines) => !intersection(lines, enteredFields).length).flat();
  awaitAddresses(form, readPopulateList(fields));
}

export function awaitAddresses(form: EditView, populations: Population[]): void {
  const { model: quote } = form;
  const id = String(quote?.get('billing_account_id') ?? '');
  if (!quote || !id || !populations.length) return;
  TakenValues.of(quote).waitFor(form, {
    purpose: ADDRESS_PURPOSE,
    populations,
    ask: (missing) => askFields('Accounts', id, missing),
    isChosenFor: (name) => getCustomer(quote, name) === id,
    take: (values) => {
      quote.set(values);
      form.unsaved?.leaveOut(Object.keys(values));
    },
  });
}

/** The quote is delivered to another account: a delivery address that the form has taken from the one before goes with it. */
export function followReceiver(form: EditView): void {
  const { model: quote } = form;
  const part = { purpose: 'shipping_account_name', populations: readPopulateList(ADDRESSES[1]) };
  const taken = quote && TakenValues.of(quote);
  if (!quote?.get('shipping_account_id') || isEmpty(taken?.getGiven(part.populations).values)) return;
  taken?.replace('shipping_account_id', part.populations);
  taken?.waitForRelated(form, part);
}

/**
 * Reads the addresses of the customer for a quote without a form, except those that the quote has, and those of which the
 * device only has a part.
 */
export async function readAddresses(quote: TarvoBean): Promise<Attributes> {
  const id = String(quote.get('billing_account_id') ?? '');
  const open = ADDRESSES.filter((lines) =>
    lines.every((name) => getCustomer(quote, name) === id && !quote.get(name)),
  );
  if (!id || !open.length) return {};
  const customer = await askFields('Accounts', id, open.flat());
  const known = open.filter((lines) => lines.every((name) => hasAnswerFor(customer, name)));
  return pick(customer, known.flat());
}

function getCustomer(quote: TarvoBean, name: string): unknown {
  return quote.get(name.startsWith('billing') ? 'billing_account_id' : 'shipping_account_id');
}
