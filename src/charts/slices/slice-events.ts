import type { Dispatch } from 'd3-dispatch';
import type { BaseType, Selection } from 'd3-selection';
import type { ElementEvents } from '../base/chart';
import type { SlicePoint, SliceSeries } from './slice-data';

/** What a chart tells of the pointer on one of its slices. */
export interface SliceEvent {
  id: string | number;
  key: unknown;
  value: unknown;
  count: unknown;
  data: SlicePoint;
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

/** Lets slices tell where the pointer is. */
export function tellPointer<Slice extends SlicePoint, Parent extends BaseType, Outer>(
  slices: Selection<SVGGElement, Slice, Parent, Outer>,
  events: Dispatch<object, ElementEvents<SliceEvent>>,
  settings: SliceReaders,
): void {
  const describe = (e: MouseEvent, data: SlicePoint): SliceEvent => ({
    id: settings.id,
    key: settings.fmtKey(data),
    value: settings.getValue(data),
    count: settings.getCount(data),
    data,
    series: data.series,
    seriesIndex: data.series.seriesIndex,
    e,
  });
  highlight(slices);
  slices
    .on('mouseover.tell', (e: MouseEvent, slice) =>
      events.call('elementMouseover', slice, describe(e, slice)),
    )
    .on('mousemove.tell', (e: MouseEvent, slice) => events.call('elementMousemove', slice, e))
    .on('mouseout.tell', (_e, slice) => events.call('elementMouseout', slice))
    .on('click.tell', (e: MouseEvent, slice) => {
      e.stopPropagation();
      events.call('elementClick', slice, describe(e, slice));
    })
    .on('dblclick.tell', (e: MouseEvent, slice) => {
      e.stopPropagation();
      events.call('elementDblClick', slice, describe(e, slice));
    });
}

/** Marks what is under the pointer. */
export function highlight<Datum, Parent extends BaseType, Outer>(
  elements: Selection<SVGGElement, Datum, Parent, Outer>,
): void {
  elements
    .on('mouseover.highlight', function () {
      this.classList.add('hover');
    })
    .on('mouseout.highlight', function () {
      this.classList.remove('hover');
    });
}
