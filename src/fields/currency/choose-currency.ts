import { mapValues, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Currency, FieldDefinition } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues } from '../../ui/coming-values';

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

/**
 * Whether the user can change the record's currency. The app converts the amounts, and the server stores what it gets.
 * So each amount has to be known, and the user has to have the right to change it.
 */
export function canChangeCurrency(record: TarvoBean): boolean {
  const canFollow = record.isNew() || record.getAmountFields().every((field) => canConvert(record, field));
  return canFollow && app.acl.hasAccessToModel('edit', record, 'currency_id');
}

function canConvert(record: TarvoBean, field: FieldDefinition): boolean {
  const { name, readonly } = field;
  if (isCalculatedByServer(record, field)) return true;
  const isKnown = app.acl.hasAccessToModel('view', record, name) && ComingValues.of(record).isKnown(name);
  const canEdit = app.acl.hasAccessToModel('edit', record, name) && !readonly;
  // Nothing is the same in every currency.
  return isKnown && (canEdit || !Number(record.get(name)));
}

/** Users can enter some calculated amounts themselves, until the server has what it needs and locks them. */
function isCalculatedByServer(record: TarvoBean, { name, calculated, enforced }: FieldDefinition): boolean {
  const isLocked = !app.acl.hasAccessToModel('edit', record, name);
  const isLockedForUser = !app.acl.hasAccess('edit', record.module, { field: name });
  return Boolean(calculated) && (Boolean(enforced) || (isLocked && !isLockedForUser));
}

/** Sets a new record to the user's preferred currency, unless it already has another currency or amounts. */
export function takePreferredCurrency(record: TarvoBean): void {
  const ownId = record.get('currency_id');
  const preferredId = app.user.getPreference('currency_id') ?? '';
  const preferred = app.metadata.getCurrency(preferredId);
  const isUndecided = !ownId || ownId === record.getFieldDefinition('currency_id')?.default;
  const hasAmounts = record.fieldsOfType('currency').some(({ name }) => Number(record.get(name)));
  if (isUndecided && !hasAmounts && preferred && isActive(preferred) && canChangeCurrency(record)) {
    record.set({ currency_id: preferredId }, { silent: true });
  }
}
