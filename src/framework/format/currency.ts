import { mapValues } from 'lodash-es';
import { app } from '../app';
import type { Currency } from '../metadata/metadata-types';
import { toDecimal } from '../utils/decimals';
import { completeNumberFormat, getReadingFormat, getUserNumberFormat } from '../utils/number-format';
import { formatNumber, toPlainNumber, unformatNumberString } from '../utils/numbers';

declare module '../app' {
  interface Services {
    currency: CurrencyHelper;
  }
}

const CONVERSION_PRECISION = 6;

/** A period after letters belongs to the symbol ("Fr.", "Rs."), any other to the amount ("$.50"). */
const SYMBOL_IN_FRONT = /^(-?)((?:[\p{L}/]+\.|[^\d.,-])+)/u;

/** Many countries write the symbol there: "5 €" or "5 kr.". */
const SYMBOL_BEHIND = /[^\d.,-]+\.?$/u;

/** Formats amounts with their currency in the user's format, parses them, and converts them by rate. */
export class CurrencyHelper {
  getBaseCurrencyId(): string {
    return app.metadata.getBaseCurrencyId();
  }

  /** The currency that the user prefers, if the server still has it. */
  getUserCurrencyId(): string {
    const preferred = app.user.getPreference('currency_id');
    return preferred && this.isKnown(preferred) ? preferred : this.getBaseCurrencyId();
  }

  /** An administrator can remove a currency that records still have. Then nobody can tell what their amounts are worth. */
  isKnown(currencyId: unknown): boolean {
    const id = String(currencyId || this.getBaseCurrencyId());
    return id === this.getBaseCurrencyId() || app.metadata.getCurrency(id) !== undefined;
  }

  /** The currency's symbol, or an empty string for an unknown currency. */
  getCurrencySymbol(currencyId: string): string {
    return app.metadata.getCurrency(currencyId)?.symbol ?? '';
  }

  /**
   * The amount with its symbol, or without one if the currency is unknown. An empty grouping separator turns grouping off.
   * Values that aren't numbers are returned unchanged.
   */
  formatAmount<Amount>(
    amount: Amount,
    currencyId = this.getBaseCurrencyId(),
    precision?: unknown,
    groupingSeparator?: unknown,
    decimalSeparator?: unknown,
    symbolSeparator = '',
  ): Amount | string {
    if (!toDecimal(amount)) return amount;
    const format = completeNumberFormat({ precision, groupingSeparator, decimalSeparator });
    const number = formatNumber(
      amount,
      format.precision,
      format.precision,
      format.groupingSeparator,
      format.decimalSeparator,
    );
    const symbol = this.getCurrencySymbol(currencyId || this.getBaseCurrencyId());
    return (symbol && symbol + symbolSeparator) + number;
  }

  /** The amount with its symbol in the user's number format. */
  formatAmountLocale<Amount>(amount: Amount, currencyId?: string, precision?: number): Amount | string {
    const format = getUserNumberFormat();
    return this.formatAmount(
      amount,
      currencyId,
      toDecimal(precision) ? precision : format.precision,
      format.groupingSeparator,
      format.decimalSeparator,
    );
  }

  /** Parses an amount with or without a symbol. Returns plain decimal text, or a number if asked to. */
  unformatAmount(
    text: string,
    groupingSeparator?: string,
    decimalSeparator?: string,
    toNumber?: false,
  ): string;
  unformatAmount(
    text: string,
    groupingSeparator: string | undefined,
    decimalSeparator: string | undefined,
    toNumber: boolean | undefined,
  ): string | number;
  unformatAmount(
    text: string,
    groupingSeparator?: string,
    decimalSeparator?: string,
    toNumber?: boolean,
  ): string | number {
    const typed = toPlainNumber(text, groupingSeparator, decimalSeparator);
    const amount = typed
      .replace(SYMBOL_IN_FRONT, (front, minus, name) => (isCurrency(name) ? minus : front))
      .replace(SYMBOL_BEHIND, (name) => (isCurrency(name) ? '' : name));
    return unformatNumberString(amount, groupingSeparator, decimalSeparator, toNumber);
  }

  /** The same for an amount in the user's number format. */
  unformatAmountLocale(text: string, toNumber?: false): string;
  unformatAmountLocale(text: string, toNumber: boolean | undefined): string | number;
  unformatAmountLocale(text: string, toNumber?: boolean): string | number {
    const { groupingSeparator, decimalSeparator } = getReadingFormat();
    return this.unformatAmount(text, groupingSeparator, decimalSeparator, toNumber);
  }

  /** The amount in another currency, with six decimals. */
  convertAmount<Amount>(amount: Amount, fromCurrencyId: string, toCurrencyId: string): Amount | string {
    if (fromCurrencyId === toCurrencyId) return app.math.round(amount, CONVERSION_PRECISION, true);
    return this.convertWithRate(amount, getRate(fromCurrencyId), getRate(toCurrencyId));
  }

  convertToBase<Amount>(amount: Amount, fromCurrencyId: string): Amount | string {
    return this.convertAmount(amount, fromCurrencyId, this.getBaseCurrencyId());
  }

  convertFromBase<Amount>(amount: Amount, toCurrencyId: string): Amount | string {
    return this.convertAmount(amount, this.getBaseCurrencyId(), toCurrencyId);
  }

  /**
   * A rate is the number of units of a currency that equal one unit of the base currency. A missing rate counts as 1.
   */
  convertWithRate<Amount>(amount: Amount, fromRate?: unknown, toRate?: unknown): Amount | string {
    const inBase = app.math.div(amount, orOne(fromRate), CONVERSION_PRECISION, true);
    return app.math.mul(inBase, orOne(toRate), CONVERSION_PRECISION, true);
  }

  // For extensions

  getBaseCurrency(): Currency & { currency_id: string } {
    const id = this.getBaseCurrencyId();
    return { ...app.metadata.getCurrency(id), currency_id: id };
  }

  /** Maps each currency, keyed by its id. */
  getCurrenciesSelector<Choice>(mapper: (currency: Currency) => Choice): Record<string, Choice> {
    return mapValues(app.metadata.getCurrencies(), (currency) => mapper(currency));
  }
}

/** Whether text beside an amount only names a currency. Other text, such as "minus", can change the amount. */
function isCurrency(text: string): boolean {
  const simplify = (name = '') => toPlainNumber(name).replace(/[\s.]/g, '').toLowerCase();
  const name = simplify(text);
  const known = Object.values(app.metadata.getCurrencies()).flatMap(({ symbol, iso4217 }) => [
    symbol,
    iso4217,
  ]);
  return /^\p{Sc}?$/u.test(name) || known.some((own) => simplify(own) === name);
}

function getRate(currencyId: string): unknown {
  return app.metadata.getCurrency(currencyId)?.conversion_rate;
}

function orOne(rate: unknown): unknown {
  return Number(rate) ? rate : 1;
}
