import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { castArray, find, isString, orderBy, partition, range } from 'lodash-es';
import { app } from '../../framework/app';
import { takeOptions } from '../../framework/components/helpers/helper-options';
import { escapeHtml } from '../../framework/utils';

/** Helpers that render lists. */
export const listHelpers = {
  currencySelect,
  for: repeat,
  hasMaxFieldsInRow: (panel: PanelName, fields: unknown[], row: number) =>
    app.listLayouts.hasMaxFieldsInRow(panel, fields, row),
  join,
  joinPrimaryFirst,
  multienumStr,
  panelExtraLine,
  sortBy,
};

/** A panel in the layout of list items. */
type PanelName = Parameters<typeof app.listLayouts.getMaxRowsInPanel>[0];

/** Joins items with a delimiter. A block renders items that aren't text. */
function join(items: unknown, { hash, fn }: HelperOptions): string {
  const { delimiter = ',', start = 0, end } = hash;
  const chosen = castArray(items ?? []).slice(start, end || undefined);
  if (!fn) return chosen.join(delimiter);
  return chosen.map((item) => (isString(item) ? escapeHtml(item) : fn(item))).join(escapeHtml(delimiter));
}

function joinPrimaryFirst(items: { primary?: unknown }[], options: HelperOptions): string {
  return join(partition(items, 'primary').flat(), options);
}

/** The labels of the selected keys, from one of the app's lists or an object. A block renders them one by one. */
function multienumStr(
  list: string | Record<string, string>,
  chosen: string | string[] | undefined,
  { hash, fn }: HelperOptions,
): Handlebars.SafeString {
  const labels = isString(list) ? app.lang.getAppListStrings(list) : list;
  // The server sends the keys of a field as "^key^,^key^".
  const keys = isString(chosen) ? chosen.replaceAll('^', '').split(',') : (chosen ?? []);
  const known = keys.flatMap((id) => (labels[id] ? [{ id, name: labels[id] }] : []));
  if (fn) return new Handlebars.SafeString(known.map((choice) => fn(choice)).join(''));
  const delimiter = isString(hash.delimiter) ? hash.delimiter : ', ';
  return new Handlebars.SafeString(escapeHtml(known.map(({ name }) => name).join(delimiter)));
}

/** Renders the block for each number from the first to the second, excluding the second. */
function repeat(this: unknown, from: number, to: number, { fn, data }: HelperOptions): string {
  return range(from, Math.max(from, to))
    .map((index) => fn(this, { data: { ...Handlebars.createFrame(data), index, counter: index + 1 } }))
    .join('');
}

/** Renders the block for one more row of a panel, if there is room. */
function panelExtraLine(
  this: unknown,
  panel: PanelName,
  rows: unknown[],
  { fn, data }: HelperOptions,
): string {
  if (rows.length >= app.listLayouts.getMaxRowsInPanel(panel)) return '';
  return fn(this, { data: { ...Handlebars.createFrame(data), extraIndex: rows.length } });
}

/**
 * Renders the block for each item, sorted by a property, in descending order if the third value says so. The list
 * stays sorted.
 */
function sortBy(items: object[], key: string, ...rest: unknown[]): string {
  const { fn } = takeOptions(rest);
  const isAscending = !rest.length || rest[0];
  items.splice(0, items.length, ...orderBy(items, key, isAscending ? 'asc' : 'desc'));
  return items.map((item) => fn(item)).join('');
}

interface Currency {
  symbol: string;
  iso4217: string;
  selected?: unknown;
  disabled?: unknown;
}

/** A dropdown of currencies. Where lists open as action sheets, shows the selected one's symbol. */
function currencySelect(currencies: Record<string, Currency>): Handlebars.SafeString {
  if (!app.supportedFeatures.enumViaActionSheet) {
    return new Handlebars.SafeString(app.template.render('currency-select', { currencies }));
  }
  const chosen = find(currencies, 'selected') ?? Object.values(currencies)[0];
  const symbol = escapeHtml(chosen?.symbol);
  return new Handlebars.SafeString(`<button type="button" class="actionsheet-select">${symbol}</button>`);
}
