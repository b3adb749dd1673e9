import type { SlicePoint, SliceSeries } from './slice-data';

/** A pointer event on a slice. */
export interface SliceEvent {
  id: string | number;
  key: unknown;
  value: unknown;
  count: unknown;
  data: SlicePoint;
  /** The same point, and its index in the series, under the names that other charts use. */
  point: SlicePoint;
  index: number;
  series: SliceSeries;
  seriesIndex: number;
  e: MouseEvent;
}

/** Reads a value of a slice. Also accepts a slice event, and a series as its own slice. */
export type SliceReader = (slice: Pick<SlicePoint, 'series'> & { key?: unknown; value?: unknown }) => unknown;

interface SliceValues {
  key?: unknown;
  value?: unknown;
  count?: unknown;
  y?: unknown;
  series?: SliceValues;
}

/** What has the values of a slice: its series, or the slice itself if an extension passes one without a series. */
export const getOwner = (slice: SliceValues): SliceValues => slice.series ?? slice;

/** A whole series for readers, which can take a value from the slice itself or from its series. */
export const toSlice = (series: SliceSeries) => ({ ...series, series });

interface SliceReaders {
  id: string | number;
  fmtKey: SliceReader;
  getValue: SliceReader;
  getCount: SliceReader;
}

/** Describes the slice under the pointer. */
export function describeSlice(settings: SliceReaders) {
  return (e: MouseEvent, data: SlicePoint): SliceEvent => ({
    id: settings.id,
    key: settings.fmtKey(data),
    value: settings.getValue(data),
    count: settings.getCount(data),
    data,
    point: data,
    index: data.series.values.indexOf(data),
    series: data.series,
    seriesIndex: data.series.seriesIndex,
    e,
  });
}
