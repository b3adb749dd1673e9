import type { SlicePoint, SliceSeries } from './slice-data';

/** What a chart tells of the pointer on one of its slices. */
export interface SliceEvent {
  id: string | number;
  key: unknown;
  value: unknown;
  count: unknown;
  data: SlicePoint;
  /** The same, and its place in its series, as points of other charts are told. */
  point: SlicePoint;
  index: number;
  series: SliceSeries;
  seriesIndex: number;
  e: MouseEvent;
}

/** How a slice is read. The event of a slice can be read in the same way. */
export type SliceReader = (slice: Pick<SlicePoint, 'series'>) => unknown;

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
