/** Maps the letters of a user's date and time format to the date library's tokens. */
const LIBRARY_TOKENS: Record<string, string> = {
  d: 'DD',
  m: 'MM',
  Y: 'YYYY',
  H: 'HH',
  h: 'hh',
  G: 'H',
  g: 'h',
  i: 'mm',
};

const DATEPICKER_TOKENS: Record<string, string> = { y: 'yy', Y: 'yyyy', m: 'mm', d: 'dd' };

/** Converts a user's format such as "m/d/Y h:ia" to the date library's tokens. */
export function convertFormat(userFormat: string): string {
  return userFormat.replace(/[dmYHhGgi]/g, (letter) => LIBRARY_TOKENS[letter] ?? letter);
}

/** Converts a user's format to the tokens of the date picker. */
export function toDatepickerFormat(userFormat = ''): string {
  return userFormat.replace(/[yYmd]/g, (letter) => DATEPICKER_TOKENS[letter] ?? letter);
}

const WRITERS: Record<string, (date: Date) => string | number> = {
  m: (date) => pad(date.getMonth() + 1),
  n: (date) => date.getMonth() + 1,
  d: (date) => pad(date.getDate()),
  j: (date) => date.getDate(),
  Y: (date) => date.getFullYear(),
  H: (date) => pad(date.getHours()),
  h: (date) => pad(toHalfDay(date)),
  G: (date) => date.getHours(),
  g: (date) => toHalfDay(date),
  i: (date) => pad(date.getMinutes()),
  s: (date) => pad(date.getSeconds()),
  a: (date) => (date.getHours() < 12 ? 'am' : 'pm'),
  A: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
};

/** Formats a date letter by letter. A backslash escapes the next character. An invalid date gives an empty string. */
export function formatDate(date: unknown, userFormat: string): string {
  if (!isDate(date)) return '';
  return userFormat.replace(/\\(.)|[a-z]/gi, (part, kept) => kept ?? String(WRITERS[part]?.(date) ?? part));
}

function isDate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime());
}

function toHalfDay(date: Date): number {
  return date.getHours() % 12 || 12;
}

function pad(value: number): string {
  return String(value).padStart(2, '0');
}
