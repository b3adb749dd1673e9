import type { PreparedData } from '../base/chart';
import type { ChartData, ChartGroup } from '../base/chart-data';
import { toPlace } from '../scatter/point-scales';
import { parseLabel } from '../utility/dates';
import { toAmount } from '../utility/numbers';
import type { LinePoint, LineSeries, PointReader } from './line-model';

interface PreparedLines extends PreparedData<LineSeries> {
  /** The labels of the positions on the axis, if it shows groups. */
  groups: ChartGroup[];
  /** The groups, or the positions themselves in their original order. */
  labels: unknown[];
}

interface LineReaders {
  noLabel: string;
  x: PointReader;
  y: PointReader;
}

/**
 * Fills in missing values in the data. A point without an amount leaves a gap in the line. The readers find the place and
 * the amount of points that have them elsewhere.
 */
export function prepareLines(
  { properties, data }: Required<ChartData>,
  { noLabel, x: getX, y: getY }: LineReaders,
): PreparedLines {
  const isDate = properties.xDataType === 'datetime';
  const toLabel = (label: unknown) => {
    if (label === undefined || label === null || label === '') return noLabel;
    return isDate ? parseLabel(label) : label;
  };
  const groups = (properties.groups ?? []).map((group, index) =>
    Object.assign(group, { group: index, label: toLabel(group.label), total: 0 }),
  );
  const readX = (x: unknown, index: number) => {
    const place = groups.length === 0 && isDate ? parseLabel(x) : x;
    // Text has no position on the line, so the point uses its index in the series.
    return Number.isNaN(toPlace(place)) ? index + 1 : place;
  };

  let drawnCount = 0;
  const all = data.map((given, seriesIndex): LineSeries => {
    const points = (given.values ?? []) as LinePoint[];
    const amounts = points.map((point, index) => toAmount(getY(point, index)));
    const total = amounts.reduce((sum, amount) => sum + amount, 0);
    const disabled = given.disabled || amounts.every((amount) => amount === 0);
    const seri = drawnCount;
    if (!disabled) drawnCount += 1;
    const values = points.map((point, index) => {
      Object.assign(point, { x: readX(point.x, index), y: toPlace(point.y), seriesIndex, seri });
      point.groupIndex = groups.length > 0 ? toAmount(getX(point, index)) - 1 : index;
      const group = disabled ? undefined : groups[point.groupIndex];
      if (group) group.total += toAmount(getY(point, index));
      return point;
    });
    return Object.assign(given, { seriesIndex, key: given.key || noLabel, total, disabled, seri, values });
  });
  const drawn = all.filter(({ disabled, values }) => !disabled && values.length > 0);
  const places = new Map(drawn.flatMap(({ values }) => values.map(getX).map((x) => [Number(x), x])));
  return {
    all,
    drawn,
    groups,
    labels: groups.length > 0 ? groups.map(({ label }) => label) : [...places.values()],
  };
}
