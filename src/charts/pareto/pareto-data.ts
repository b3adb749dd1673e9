/*
 * Turns chart data into the bars, lines, groups and scale end that the Pareto chart draws. The
 * original points of each series are saved first, then the bars are prepared, and the group totals
 * from that step become the lines if bars are stacked. Results are written into the given line
 * series, so repeated calls work on the same objects.
 */
import type { PreparedData } from '../base/chart';
import type { ChartData, ChartPoint, ChartSeries } from '../base/chart-data';
import type { LineSeries } from '../line/line-model';
import { type BarGroup, prepareBars } from '../multibar/multibar-data';
import type { BarSeries } from '../multibar/multibar-model';
import { toAmount } from '../utility/numbers';

interface PreparedPareto extends PreparedData<BarSeries> {
  bars: BarSeries[];
  lines: LineSeries[];
  groups: BarGroup[];
  /**
   * The end of the scale. It is above every amount, including hidden ones, so that hiding a series doesn't change the
   * scale.
   */
  top: number;
}

/** A series that was drawn before also has its original points. */
interface KnownSeries extends ChartSeries {
  _values?: ChartPoint[];
}

export interface PointReaders {
  x: (point: ChartPoint) => unknown;
  y: (point: ChartPoint) => unknown;
}

/** Fills in missing values in the data. Lines over stacked bars show the running total of the visible bars. */
export function preparePareto(
  { properties, data }: Required<ChartData>,
  { noLabel, isStacked, x, y }: { noLabel: string; isStacked: boolean } & PointReaders,
): PreparedPareto {
  const { groupData = [], quota, targetQuota } = properties;
  for (const series of data as KnownSeries[]) {
    // Saved only once, because values is overwritten below. Without this, a second drawing would
    // take computed totals for original amounts.
    series._values ??= (series.values ?? []).map((point) => {
      const [first, second] = Array.isArray(point) ? point : [x(point), y(point)];
      return { x: first, y: second };
    });
  }
  // A series without a type counts as bars.
  const ofType = (type: string) => data.filter((series: KnownSeries) => (series.type ?? 'bar') === type);
  const groups = groupData.map(({ l }) => ({ label: Array.isArray(l) ? l[0] : l }));
  const bars = prepareBars(
    { properties: { ...properties, groups }, data: ofType('bar') },
    { noLabel, hideEmptyGroups: false },
  );

  // Group totals of 100 and 50 become 100 and 150.
  let running = 0;
  const totals = bars.groups.map(({ total }) => {
    running += total;
    return running;
  });
  const lines = ofType('line').map((given: KnownSeries, seriesIndex): LineSeries => {
    // Over stacked bars, every line gets the same totals, whatever its own points are.
    const points = isStacked ? totals : (given._values ?? []).map((point) => toAmount(point.y));
    const values = points.map((amount, groupIndex) => ({
      x: groupIndex + 1,
      y: amount,
      groupIndex,
      seriesIndex,
      seri: seriesIndex,
    }));
    return Object.assign(given, { seriesIndex, key: given.key || noLabel, values });
  });

  const amounts = data.flatMap(({ _values = [] }: KnownSeries) =>
    _values.map(({ y: amount }) => toAmount(amount)),
  );
  const drawnAmounts = lines.flatMap(({ values }) => values.map(({ y: amount }) => amount));
  // An amount of 151 gives 160, while 150 stays. Without any amounts the result is 0.
  const most = Math.max(0, ...amounts, ...drawnAmounts, toAmount(quota), toAmount(targetQuota));
  // Restores the order of the input. Finding a line there works because it is still the given
  // object, not a copy.
  return {
    all: [...bars.all, ...lines].sort((first, second) => data.indexOf(first) - data.indexOf(second)),
    drawn: bars.drawn,
    bars: bars.all as BarSeries[],
    lines,
    groups: bars.groups,
    top: 10 * Math.ceil(most / 10),
  };
}
