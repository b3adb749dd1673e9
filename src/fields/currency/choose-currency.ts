import { mapValues, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import type { Currency, FieldDefinition } from '../../framework/metadata/metadata-types';
import { isSameCurrency } from '../../framework/records/amounts';
import { isKnown, isLeftOut } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isCurrencyKnown } from './amount-text';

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
  return mapValues(
    offered,
    (currency, id): CurrencyChoice => ({
      ...currency,
      id,
      ...(id === ownId && { selected: 'selected' }),
      ...(!isActive(currency) && { disabled: true }),
    }),
  );
}

/**
 * Whether the user can change the record's currency. The app converts the amounts, and the server stores what it gets.
 * So each amount has to be known, and the user has to have the right to change it.
 */
export function canChangeCurrency(record: TarvoBean): boolean {
  const canConvert = isCurrencyKnown({ name: 'currency_id' }, record) && mayChangeCurrency(record);
  const hasAmount = ({ name }: FieldDefinition) => isKnown(record, name) && !isLeftOut(record, name);
  return canConvert && getStoredAmounts(record).every(hasAmount);
}

function mayChangeCurrency(record: TarvoBean): boolean {
  const mayConvert = ({ name, readonly }: FieldDefinition) => {
    const canEdit = record.canEdit(name) && !readonly;
    // Nothing is the same in every currency. An unknown amount can be anything.
    const isNothing = Number(record.get(name) ?? 0) === 0;
    return app.acl.hasAccessToModel('view', record, name) && (canEdit || isNothing);
  };
  return getStoredAmounts(record).every(mayConvert) && record.canEdit('currency_id');
}

/** The amounts that only the app converts. */
function getStoredAmounts(record: TarvoBean): FieldDefinition[] {
  const amounts = record.isNew() ? [] : record.getAmountFields();
  return amounts.filter((field) => !isLockedResult(record, field));
}

/**
 * Returns to the stored currency if the user has lost the right to change it since they chose another one. Otherwise the
 * server would get the currency without the amounts.
 */
export function keepStoredCurrency(record: TarvoBean, stored: Attributes | null): void {
  const former = stored?.currency_id;
  if (!stored || record.get('currency_id') === former || mayChangeCurrency(record)) return;
  record.changeCurrencyId(String(former || app.currency.getBaseCurrencyId()));
}

/** Enters values like a user: if they include another currency, the record's present amounts are converted. */
export function enterValues(record: TarvoBean, values: Attributes): void {
  const { currency_id } = values;
  if (currency_id && !isSameCurrency(record.attributes, values)) record.changeCurrencyId(String(currency_id));
  record.set(values);
}

/** Users can enter some calculated amounts themselves, until the server has what it needs and locks them. */
function isLockedResult(record: TarvoBean, field: FieldDefinition): boolean {
  const { name, calculated } = field;
  const isLocked = !app.acl.hasAccessToModel('edit', record, name);
  const isLockedForUser = !app.acl.hasAccess('edit', record.module, { field: name });
  return isCalculatedByServer(field) || (Boolean(calculated) && isLocked && !isLockedForUser);
}

/** New records that have got their currency. The form can draw its fields again after the user has chosen another. */
const decided = new WeakSet<TarvoBean>();

/** The user's preference doesn't replace the currency that a new record has from the one that it belongs to. */
export function skipPreferredCurrency(record: TarvoBean): TarvoBean {
  decided.add(record);
  return record;
}

/** Sets a new record to the user's preferred currency, unless it already has another currency or amounts. */
export function takePreferredCurrency(record: TarvoBean): void {
  if (decided.has(record) || record.isCopy()) return;
  skipPreferredCurrency(record);
  const ownId = record.get('currency_id');
  const preferredId = app.user.getPreference('currency_id') ?? '';
  const preferred = app.metadata.getCurrency(preferredId);
  const isUndecided = !ownId || ownId === record.getFieldDefinition('currency_id')?.default;
  // The server adds the default amounts that the user may not enter.
  const hasAmounts = record
    .fieldsOfType('currency')
    .some((field) => Number(record.get(field.name) ?? field.default));
  if (isUndecided && !hasAmounts && preferred && isActive(preferred) && canChangeCurrency(record)) {
    record.set({ currency_id: preferredId }, { silent: true });
  }
}
