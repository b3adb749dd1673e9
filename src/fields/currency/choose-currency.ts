import { mapValues, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Currency } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A currency in the list that the user chooses from. */
export interface CurrencyChoice extends Currency {
  id: string;
  selected?: 'selected';
  /** The currency is inactive, but the record still uses it. */
  disabled?: boolean;
}

const isActive = ({ status }: Currency) => status === 'Active';

/** The currencies that a record can use: the active ones and its own. */
export function getCurrencyChoices(ownId: string): Record<string, CurrencyChoice> {
  const currencies = app.metadata.getCurrencies();
  const offered = pickBy(currencies, (currency, id) => id === ownId || isActive(currency));
  // Amounts in an unknown currency are shown in the base currency.
  const selectedId = ownId in offered ? ownId : app.currency.getBaseCurrencyId();
  return mapValues(
    offered,
    (currency, id): CurrencyChoice => ({
      ...currency,
      id,
      ...(id === selectedId && { selected: 'selected' }),
      ...(!isActive(currency) && { disabled: true }),
    }),
  );
}

/** Sets a new record to the user's preferred currency, unless it already has another currency or amounts. */
export function takePreferredCurrency(record: TarvoBean): void {
  const ownId = record.get('currency_id');
  const preferredId = app.user.getPreference('currency_id') ?? '';
  const preferred = app.metadata.getCurrency(preferredId);
  const isUndecided = !ownId || ownId === record.getFieldDefinition('currency_id')?.default;
  const hasAmounts = record.fieldsOfType('currency').some(({ name }) => Number(record.get(name)));
  if (isUndecided && !hasAmounts && preferred && isActive(preferred)) {
    record.set({ currency_id: preferredId }, { silent: true });
  }
}
