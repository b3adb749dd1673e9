/*
 * Dates in the server's formulas. They are written month first, whatever the user's format is. A format has a letter
 * for each part: "m/d/Y h:ia".
 */

import { guessDateFormat, toWholeDay } from '../framework/format/date-parsing.ts';

const SEPARATORS = ':/-. aAT';

/**
 * Parses a date in the given format, or in the format that the text seems to have. Days past the end of a month roll
 * over into the next month. Returns false if the text isn't a date.
 */
export function parseDate(value: unknown, format = guessFormat(value)): Date | false {
  if (value instanceof Date) return value;
  if (typeof value === 'number') return new Date(value);
  if (typeof value !== 'string' || !format) return false;
  const parts = readParts(value.trim(), format.trim());
  const { m: month = 1, d: day = 1, Y: year = 1970, H: hours = 0, i: minutes = 0 } = parts;
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= 31 && year > 0)) return false;
  // Set all parts in one call. Setting them one by one would move 29 February into March in most years.
  const date = new Date(year, month - 1, day, hours, minutes);
  return !Number.isNaN(date.getTime()) && date;
}

/** Splits the text. Each part ends at the separator that follows its letter in the format. */
function readParts(text: string, format: string): Record<string, number> {
  const parts: Record<string, number> = {};
  let rest = text;
  let letter = '';
  for (const sign of `${format} `) {
    if (!SEPARATORS.includes(sign)) {
      letter = sign;
      continue;
    }
    const end = rest.indexOf(sign);
    const piece = end < 0 ? rest : rest.slice(0, end);
    rest = rest.slice(end + 1);
    if (letter === 'h') parts.H = toWholeDay(Number(piece), rest);
    else if (letter) parts[letter] = Number(letter === 'i' ? piece.slice(0, 2) : piece);
    letter = '';
  }
  return parts;
}

/** Guesses the format of a date. Returns false if the text doesn't look like one. */
export function guessFormat(value: unknown): string | false {
  if (typeof value !== 'string') return false;
  const [, date = '', between = '', time = ''] = /^([^ ]*)( )(.*)$/s.exec(value) ??
    /^([^T]*)(T)(.*)$/s.exec(value) ?? ['', value];
  const dateFormat = guessDateFormat(date);
  // A year and a month alone aren't a date.
  if (!dateFormat || date.split(dateFormat.charAt(1)).length < 3) return false;
  const timeFormat = time && guessTimeFormat(time);
  return timeFormat ? dateFormat + between + timeFormat : dateFormat;
}

function guessTimeFormat(time: string): string {
  const separator = time[2] === '.' ? '.' : ':';
  const [, second] = time.split(' ');
  if (second === undefined) return /(am|pm|AM|PM)$/.test(time) ? `h${separator}iA` : `H${separator}i`;
  if (['am', 'pm'].includes(second)) return `h${separator}i a`;
  return ['AM', 'PM'].includes(second) ? `h${separator}i A` : '';
}
