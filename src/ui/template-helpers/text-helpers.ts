import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { isString, uniq } from 'lodash-es';
import { calendar } from '../../app/utils/calendar';
import { humanFileSize } from '../../app/utils/file-size';
import { isEmptyOrBoolean } from '../../app/utils/values';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { escapeHtml } from '../../framework/utils';

/** Helpers that render values and labels. */
export const textHelpers = {
  brandName: () => app.config.brandName,
  buildCreateRelatedUrl,
  concat: (...args: unknown[]) => args.slice(0, -1).join(''),
  datesRange: ({ hash: { startDate, endDate } }: HelperOptions) => uniq([startDate, endDate]).join(' - '),
  debugAttributes,
  emailPlaceholder: (_value: unknown, { hash }: HelperOptions) =>
    hash.required ? app.lang.get('LBL_REQUIRED') : '',
  html2text,
  humanDuration,
  humanFileSize: (bytes: number) => humanFileSize(bytes)?.toString(true) ?? app.lang.get('LBL_NOT_AVAILABLE'),
  moduleNameSingular: (module: string) => app.lang.getModuleName(module),
  nl2: (text: string, { hash }: HelperOptions) => (text ?? '').replace(/[\n\r\t]/, () => hash.str ?? ' '),
  optionLabel: (list: LabelList, key: string) => getLabels(list)[key],
  pastelColor: calendar.pastelColor,
  primaryEmail: (emails?: { email_address: string }[]) => emails?.[0]?.email_address ?? '',
  prop,
  strLiterals: (key: string, { hash }: HelperOptions) => app.lang.get(key, undefined, hash),
  ternary: (condition: unknown, a: unknown, b: unknown) => (condition ? a : b),
};

/** Labels by key, or the name of such a list. */
type LabelList = string | Record<string, string | undefined>;

function getLabels(list: LabelList): Record<string, string | undefined> {
  return isString(list) ? app.lang.getAppListStrings(list) : list;
}

/** The label of a key. Returns the key itself when it has no label. */
function prop(list: LabelList, key: string, { hash }: HelperOptions): unknown {
  return getLabels(list)[key] || (hash.defaultValue ?? (isEmptyOrBoolean(key) ? '' : key));
}

/** The address for creating a record related to this one. */
function buildCreateRelatedUrl({ context }: { context: { link: string } }, record: TarvoBean): string {
  // Archived emails are created like any others.
  const link = context.link === 'archived_emails' ? 'emails' : context.link;
  return [record.module, record.id, 'link', link, 'create'].join('/');
}

function humanDuration(hours: number | undefined, minutes: number | undefined): string {
  const withMinutes = minutes ? 'LBL_MOBILE_CALENDAR_DURATION_HR_MIN' : 'LBL_MOBILE_CALENDAR_DURATION_HR';
  const label = hours ? withMinutes : 'LBL_MOBILE_CALENDAR_DURATION_MIN';
  return app.lang.get(label, undefined, { hours, minutes: minutes ?? 0 });
}

/**
 * An inert element: markup inside it doesn't load or run anything. It is reused, because creating a document takes
 * longer than reading a text.
 */
let inertBox: HTMLElement | undefined;

/** Returns the text of markup. */
function html2text(html: string, maximum?: number | HelperOptions): string {
  const text = readMarkup(html ?? '');
  return typeof maximum === 'number' && text.length >= maximum ? `${text.slice(0, maximum)}...` : text;
}

function readMarkup(html: string): string {
  // Many descriptions are plain text, and parsing takes longer than looking for markup.
  if (!/[<&]/.test(html)) return html;
  inertBox ??= document.implementation.createHTMLDocument().createElement('div');
  inertBox.innerHTML = html;
  return inertBox.textContent;
}

/** Builds in which tests find elements by attributes. */
const TEST_SCHEMES = ['debug', 'e2e', 'cypress'];

/** Renders an attribute for tests. The value can be a label key, and its spaces can be removed. */
function debugAttributes(name: string, value: unknown, { hash }: HelperOptions): Handlebars.SafeString | '' {
  if (!TEST_SCHEMES.includes(app.config.scheme)) return '';
  const text = 'localize' in hash ? app.lang.get(String(value), hash.localize) : String(value ?? '');
  const shown = 'removeSpaces' in hash ? text.replace(/\s/g, '') : text;
  return new Handlebars.SafeString(` ${name}="${escapeHtml(shown)}"`);
}
