import { mapValues, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Currency } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A currency as one of those to choose from. */
export interface CurrencyChoice extends Currency {
  id: string;
  selected?: 'selected';
  /** Out of use, and still that of the record. */
  disabled?: boolean;
}

const isActive = ({ status }: Currency) => status === 'Active';

/** The currencies that a record can be in: those in use, and its own. */
export function getCurrencyChoices(ownId: string): Record<string, CurrencyChoice> {
  const currencies = app.metadata.getCurrencies();
  const offered = pickBy(currencies, (currency, id) => id === ownId || isActive(currency));
  // An amount in an unknown currency is shown in the base currency.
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

/** Puts a new record into the currency that the user thinks in, unless it has another one or amounts already. */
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
