/** The part of the date that each letter of a user's format stands for. */
const PART_OF_LETTER = {
  m: 'month',
  n: 'month',
  d: 'day',
  j: 'day',
  Y: 'year',
  H: 'hours',
  G: 'hours',
  h: 'hours',
  g: 'hours',
  i: 'minutes',
  s: 'seconds',
  A: 'amPm',
  a: 'amPm',
} as const;

type Letter = keyof typeof PART_OF_LETTER;
type DatePart = (typeof PART_OF_LETTER)[Letter];

/** The letter that a user's format has for each part of a date. */
export function parseFormat(userFormat: string): Partial<Record<DatePart, string>> {
  const letters = Array.from(userFormat).filter(isLetter);
  return Object.fromEntries(letters.map((letter) => [PART_OF_LETTER[letter], letter]));
}

/**
 * Parses text in a user's format, which is guessed if it's missing. Text that consists of digits is a time in
 * milliseconds. Dates are returned unchanged; text that can't be parsed, or a day that doesn't exist, gives false.
 */
export function parseDate(value: unknown, userFormat?: string): Date | false {
  if (value instanceof Date) return value;
  const text = String(value ?? '').trim();
  const format = userFormat || guessFormat(text);
  if (format) return toDate(readParts(text, format));
  return /^\d+$/.test(text) ? new Date(Number(text)) : false;
}

/** Guesses the user's format of a text. Returns false if none fits. */
export function guessFormat(text: unknown): string | false {
  if (typeof text !== 'string') return false;
  const [date = '', ...time] = text.split(' ');
  const dateFormat = guessDateFormat(date);
  if (!dateFormat || !time.length) return dateFormat;
  return `${dateFormat} ${guessTimeFormat(time.join(' '))}`;
}

/** Guesses the format of a date without a time. */
export function guessDateFormat(date: string): string | false {
  const separator = ['/', '-', '.'].find((candidate) => date.includes(candidate));
  if (!separator) return false;
  const pieces = date.split(separator);
  if (pieces[0]?.length === 4) return ['Y', 'm', 'd'].join(separator);
  return pieces[2]?.length === 4 && ['m', 'd', 'Y'].join(separator);
}

function guessTimeFormat(time: string): string {
  const separator = time[2] === '.' ? '.' : ':';
  const minutes = time.split(separator).length === 3 ? ['i', 's'] : ['i'];
  const halfOfDay = time.match(/[ap]m$/i)?.[0];
  if (!halfOfDay) return ['H', ...minutes].join(separator);
  const marker = halfOfDay === halfOfDay.toLowerCase() ? 'a' : 'A';
  return ['h', ...minutes].join(separator) + (time.includes(' ') ? ' ' : '') + marker;
}

/** Each part of the text ends at the separator that follows its letter in the format. */
function readParts(text: string, format: string): Partial<Record<DatePart, number>> {
  const parts: Partial<Record<DatePart, number>> = {};
  let rest = text;
  for (const [, letter = '', separator = ''] of format.matchAll(/([mnjdYHGhgis])([^mnjdYHGhgis]?)/g)) {
    const end = separator ? rest.indexOf(separator) : -1;
    const piece = end < 0 ? rest : rest.slice(0, end);
    if (isLetter(letter)) parts[PART_OF_LETTER[letter]] = Number.parseInt(piece, 10);
    rest = end < 0 ? '' : rest.slice(end + 1).trim();
  }
  if (/[hg]/.test(format)) parts.hours = toWholeDay(parts.hours, text);
  return parts;
}

/** Converts the hour of a text that ends in am or pm to one of 24 hours. */
export function toWholeDay(hours = 0, text: string): number {
  if (/pm$/i.test(text) && hours < 12) return hours + 12;
  return /am$/i.test(text) && hours === 12 ? 0 : hours;
}

/** Creates the date from all parts at once: if they were set one by one, 29 February would end up in the wrong year. */
function toDate({ year = 1970, month = 1, day = 1, hours = 0, minutes = 0, seconds = 0 }): Date | false {
  const isDay =
    year > 0 && month >= 1 && month <= 12 && day >= 1 && day <= new Date(year, month, 0).getDate();
  const date = new Date(1970, 0, 1, hours, minutes, seconds);
  if (!isDay || Number.isNaN(date.getTime())) return false;
  date.setFullYear(year, month - 1, day);
  return date;
}

function isLetter(letter: string): letter is Letter {
  return letter in PART_OF_LETTER;
}

const ISO_DAY = /^\d{4}-?(0[1-9]|1[0-2])-?(0[1-9]|[12]\d|3[01])/;

/** Whether the text is an ISO 8601 date, with or without a time. */
export function isIso(text: string): boolean {
  const rest = text.replace(ISO_DAY, '');
  return rest !== text && (!rest || /[T+Z ]/.test(text));
}

/** Shortens an ISO 8601 text to date and time, without fractions and time zone. */
export function stripIsoTimeDelimterAndTZ(text: string): string {
  return text.replace('T', ' ').slice(0, 19);
}

/** Some databases store a missing date as "0000-00-00", which the date library would read as a day in 1899. */
export function isNoDate(value: unknown): boolean {
  return typeof value === 'string' && value.startsWith('0000-00-00');
}
