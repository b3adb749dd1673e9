const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const YEAR = 365 * DAY;

/** Names of time spans, each up to its limit. If a span has a unit, its text contains the number of units. */
const DISTANCES: { below: number; name: string; unit?: number }[] = [
  { below: MINUTE, name: 'SECONDS', unit: SECOND },
  { below: 2 * MINUTE, name: 'MINUTE' },
  { below: HOUR, name: 'MINUTES', unit: MINUTE },
  { below: 2 * HOUR, name: 'HOUR' },
  { below: DAY, name: 'HOURS', unit: HOUR },
  { below: 2 * DAY, name: 'DAY' },
  { below: YEAR, name: 'DAYS', unit: DAY },
  { below: Number.POSITIVE_INFINITY, name: 'YEAR' },
];

export interface RelativeTimeLabel {
  /** Key of the label. */
  str: string;
  /** Number to insert into the label. */
  value?: number;
}

/** The label for the distance between the date and now. */
export function getRelativeTimeLabel(date: Date): RelativeTimeLabel {
  const remaining = date.getTime() - Date.now();
  const distance = Math.abs(remaining);
  if (distance < 2 * SECOND) return { str: 'LBL_TIME_AGO_NOW' };
  const found = DISTANCES.find(({ below }) => distance < below);
  if (!found) return { str: '' };
  const str = `LBL_TIME_${remaining > 0 ? 'UNTIL' : 'AGO'}_${found.name}`;
  return found.unit ? { str, value: Math.floor(distance / found.unit) } : { str };
}
