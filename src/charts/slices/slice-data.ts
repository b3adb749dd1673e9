import type { PreparedData } from '../base/chart';
import type { ChartData, ChartPoint, PreparedSeries } from '../base/chart-data';
import { toAmount } from '../utility/numbers';

/** A series that is shown as a share of the total. */
export interface SliceSeries extends PreparedSeries {
  values: SlicePoint[];
}

export interface SlicePoint extends ChartPoint {
  series: SliceSeries;
  /** The position in the series. A pie replaces it with that of the series. */
  index: number;
  /** The start and end of the series on the scale of a gauge. */
  y0?: number;
  y1?: number;
}

/** Fills in missing values in place. Switches off series without a positive amount. */
export function prepareSlices(
  { properties, data }: Required<ChartData>,
  noLabel: string,
): PreparedData<SliceSeries> & { all: SliceSeries[] } {
  const all = data.map((given, seriesIndex) => {
    const amount = toAmount(given.value);
    const points: ChartPoint[] =
      given.values ?? (amount === 0 ? [] : [{ x: 0, y: Math.trunc(amount), value: amount }]);
    const series: SliceSeries = Object.assign(given, { seriesIndex, key: given.key || noLabel, values: [] });
    series.values = points.map((point, index) =>
      Object.assign(point, { series, index, value: point.value ?? point.y }),
    );
    if (amount === 0) series.value = sum(series.values.map(({ value }) => value));
    if (toAmount(series.count) === 0) series.count = series.values.length;
    if (toAmount(series.value) <= 0) series.disabled = true;
    return series;
  });
  const drawn = all.filter(({ disabled }) => !disabled);
  properties.total = sum(drawn.map(({ value }) => value));
  properties.count = sum(drawn.map(({ count }) => count));
  return { all, drawn };
}

const sum = (values: unknown[]) => values.reduce<number>((total, value) => total + toAmount(value), 0);
