import { app } from '../../framework/app';
import { getDefaultUnit } from '../filters/distance';
import { formatMeasure } from './format-measure';
import type { Route } from './map-provider';

const METRES_PER_MILE = 1609.344;
const METRES_PER_FOOT = 0.3048;
const MINUTE = 60;

/** Describes a route in the user's language and units. */
export function describeRoute({ steps, distance, duration }: Route, unit = getDefaultUnit()) {
  return {
    distance: formatDistance(distance, unit),
    duration: formatDuration(duration),
    steps: steps.map((step) => ({
      text: [app.lang.get(step.label), step.street].filter(Boolean).join(': '),
      distance: step.distance ? formatDistance(step.distance, unit) : '',
    })),
  };
}

const format = (value: number, unit: string, maximumFractionDigits = 0) =>
  formatMeasure(value, unit, { maximumFractionDigits });

function formatDistance(metres: number, unit: string): string {
  if (unit === 'miles') {
    const miles = metres / METRES_PER_MILE;
    return miles < 0.1 ? format(metres / METRES_PER_FOOT, 'foot') : format(miles, 'mile', 1);
  }
  return metres < 1000
    ? format(metres, 'meter')
    : format(metres / 1000, 'kilometer', metres < 10_000 ? 1 : 0);
}

function formatDuration(seconds: number): string {
  const minutes = Math.max(1, Math.round(seconds / MINUTE));
  const hours = Math.floor(minutes / 60);
  const rest = format(minutes % 60, 'minute');
  return hours ? `${format(hours, 'hour')} ${rest}` : rest;
}
