import type { FormatLocaleDefinition } from 'd3-format';
import type { TimeLocaleDefinition } from 'd3-time-format';
import { isNumeric } from './numbers';

const DATE_FORMATS = {
  full: '%A, %c',
  long: '%c',
  medium: '%x, %X',
  short: '%-m/%-d/%y, %-I:%M %p',
  yMMMEd: '%a, %x',
  yMEd: '%a, %-m/%-d/%Y',
  yMMMMd: '%B %-d, %Y',
  yMMMd: '%x',
  yMd: '%-m/%-d/%Y',
  yMMMM: '%B %Y',
  yMMM: '%b %Y',
  MMMd: '%b %-d',
  MMMM: '%B',
  MMM: '%b',
  y: '%Y',
};

type DateFormats = typeof DATE_FORMATS;

/** The user's formats for numbers and dates, including named formats. */
export interface Locality
  extends Pick<FormatLocaleDefinition, 'decimal' | 'thousands' | 'grouping' | 'currency'>,
    TimeLocaleDefinition,
    DateFormats {
  /** The maximum number of decimals. */
  precision: number;
  /** What stands after a number of billions, with the space before it. */
  billions: string;
}

export type LocalityChanges = Partial<Locality>;

export const DEFAULT_LOCALITY: Locality = {
  decimal: '.',
  thousands: ',',
  grouping: [3],
  currency: ['$', ''],
  precision: 2,
  billions: 'B',
  periods: ['AM', 'PM'],
  days: ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'],
  shortDays: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  months: [
    'January',
    'February',
    'March',
    'April',
    'May',
    'June',
    'July',
    'August',
    'September',
    'October',
    'November',
    'December',
  ],
  shortMonths: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  date: '%b %-d, %Y',
  time: '%-I:%M:%S %p',
  dateTime: '%B %-d, %Y at %X GMT%Z',
  ...DATE_FORMATS,
};

/** Merges changes into the defaults. With `isSplit`, lists can also be texts that are joined with "|". */
export function buildLocality(changes: LocalityChanges = {}, isSplit = false): Locality {
  const split = isSplit && Object.entries(changes).map(([name, value]) => [name, splitItems(value)]);
  return { ...DEFAULT_LOCALITY, ...(split ? Object.fromEntries(split) : changes) };
}

function splitItems(value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  return value
    .join('|')
    .split('|')
    .map((item) => (item !== '' && isNumeric(item) ? Number(item) : item));
}
