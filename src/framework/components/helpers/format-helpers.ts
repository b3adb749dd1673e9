import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { app } from '../../app';
import { escapeHtml } from '../../utils/text';

/** Helpers that format dates and amounts for the user. */
export const formatHelpers = { formatCurrency, formatDate, relativeTime };

/** What isn't a date is empty. */
function formatDate(date: string | undefined, { hash }: HelperOptions): string {
  const moment = app.date(date ?? '');
  return moment.isValid() ? moment.formatUser(hash.dateOnly) : '';
}

/** Formats an amount. The currency is the second or a named argument, by default the base currency. */
function formatCurrency(amount: number | string, currency?: string | HelperOptions): unknown {
  const currencyId = typeof currency === 'object' ? currency.hash.currencyId : currency;
  return app.currency.formatAmountLocale(amount, currencyId);
}

/** Formats a date relative to now. The named arguments become attributes of the element. */
function relativeTime(date: string, { hash }: HelperOptions): Handlebars.SafeString {
  const moment = app.date(date);
  const attributes = { datetime: moment.format(), title: moment.formatUser(hash.dateOnly), ...hash };
  const markup = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeHtml(value)}"`);
  return new Handlebars.SafeString(`<time${markup.join('')}>${escapeHtml(moment.fromNow())}</time>`);
}
