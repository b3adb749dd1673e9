import type { PreparedData } from '../base/chart';
import type { ChartData, ChartPoint, PreparedSeries } from '../base/chart-data';
import { toAmount } from '../utility/numbers';
import { type SliceReader, toSlice } from './slice-events';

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

/**
 * Fills in missing values in place. Switches off series without a positive amount. The reader finds amounts that aren't the
 * value of their series.
 */
export function prepareSlices(
  { properties, data }: Required<ChartData>,
  { noLabel, getValue }: { noLabel: string; getValue: SliceReader },
): PreparedData<SliceSeries> & { all: SliceSeries[] } {
  const all = data.map((given, seriesIndex) => {
    const { value, values } = given;
    const series: SliceSeries = Object.assign(given, { seriesIndex, key: given.key || noLabel, values: [] });
    const amount = toAmount(value) || toAmount(getValue(toSlice(series)));
    const points: ChartPoint[] =
      values ?? (amount === 0 ? [] : [{ x: 0, y: Math.trunc(amount), value: amount }]);
    series.values = points.map((point, index) =>
      Object.assign(point, { series, index, value: point.value ?? point.y }),
    );
    if (toAmount(value) === 0) series.value = amount || sum(series.values.map(({ value }) => value));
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
