import { isEmpty } from 'lodash-es';
import { app } from '../app';

/** Maps the letters of a name format to fields, for modules without their own mapping. */
const NAME_FIELDS = { s: 'salutation', f: 'first_name', l: 'last_name', t: 'title' };
const DEFAULT_FORMAT = 's f l';

/** A person's name in the user's name format. Empty if the module's records aren't persons. */
export function formatNameModel(module: string, values: object, format = getNameFormat()): string {
  const fields = app.metadata.getModule(module, 'nameFormat');
  return isEmpty(fields) ? '' : fillNameFormat(format, { ...fields }, values);
}

/** A name with salutation, first and last name in the user's name format. */
export function formatNameLocale(values: object): string {
  return fillNameFormat(getNameFormat(), NAME_FIELDS, values);
}

/** The user's name format, such as "s f l" for salutation, first name, last name. */
export function getNameFormat(): string {
  return String(app.user.getPreference('default_locale_name_format') || DEFAULT_FORMAT);
}

function fillNameFormat(format: string, fields: Record<string, string>, values: object): string {
  const parts = new Map<string, unknown>(Object.entries(values));
  const name = format.replace(/[a-z]/gi, (letter) => String(parts.get(fields[letter] ?? '') ?? ''));
  // Remove the spaces and commas around missing parts.
  return name.replace(/\s+/g, ' ').replace(/^[\s,]+|[\s,]+$/g, '');
}
