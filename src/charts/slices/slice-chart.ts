/*
 * Joins a model that draws slices with the general chart, which supplies the parts around it. Data
 * is prepared into slices first, then the drawn series go to the model in its own layer, and
 * events from the model lead to the tooltip. Settings of the model are read at the time of use, so
 * later changes by the caller count.
 */
import type { Dispatch } from 'd3-dispatch';
import type { Accessors } from '../base/accessors';
import { activateSlices } from '../base/activation';
import { type Chart, createChart, type ElementEvents } from '../base/chart';
import type { ChartData, ChartProperties } from '../base/chart-data';
import type { ColorOptions } from '../base/colour-modes';
import type { Drawable } from '../base/selections';
import { single } from '../parts/tooltip';
import type { SeriesRule } from '../utility/colours';
import { translation } from '../utility/geometry';
import { numberFormat, round, toAmount, toShare } from '../utility/numbers';
import { prepareSlices, type SliceSeries } from './slice-data';
import type { SliceEvent } from './slice-events';
import type { SliceInputs, SliceSettings } from './slice-model';

/** What a slice chart needs from the model that draws the slices. */
interface SliceModel extends Accessors<SliceSettings, unknown, SliceInputs> {
  (groups: Drawable<SVGGraphicsElement, SliceSeries[]>): void;
  dispatch: Dispatch<object, ElementEvents<SliceEvent>>;
}

interface SliceKind<Self> {
  /**
   * A function, because the finished chart doesn't exist yet when its parts are put together.
   */
  self: () => Self;
  model: SliceModel;
  type: string;
  gradientFill(options: ColorOptions): SeriesRule;
  tellsState?: boolean;
  /** Fills in data that only this kind of chart needs. */
  complete?(all: SliceSeries[], properties: ChartProperties): void;
}

/** Creates a chart that shows each series as a share of the total. */
export function createSliceChart<Self extends Chart<Self, SliceEvent>>(kind: SliceKind<Self>) {
  const { self, model, type, gradientFill, tellsState, complete } = kind;
  const layer = `fv-${type}-wrap`;
  const base = createChart({
    self,
    model,
    type: () => type,
    layers: () => [layer],
    activate: activateSlices,
    tellsState,
    gradientFill,
    prepare(data: Required<ChartData>) {
      // Asks for the texts and the reader on each preparation, so a changed language or getValue
      // applies from the next drawing on.
      const prepared = prepareSlices(data, { noLabel: self().strings().noLabel, getValue: model.getValue() });
      // Gets all series, including disabled ones, and runs when the total and count are already in
      // the properties.
      complete?.(prepared.all, data.properties);
      return prepared;
    },
    draw({ wrap, width, height, top }, series: SliceSeries[]) {
      // The size has to be set before the call below, which draws with it. The whole list becomes
      // the datum of one layer, not one element per series.
      model.width(width);
      model.height(height);
      wrap.select<SVGGElement>(`.${layer}`).attr('transform', translation(0, top)).datum(series).call(model);
    },
    tooltipContent(event: SliceEvent, { total = 0, yDataType }: ChartProperties) {
      const strings = self().strings();
      const isMoney = yDataType === 'currency';
      // An event carries its series, so the default reader returns the value of the whole series,
      // not that of the single slice under the pointer.
      const amount = toAmount(model.getValue()(event));
      const locality = model.locality();
      return single(
        {
          key: String(model.fmtKey()(event)),
          label: isMoney ? strings.tooltip.amount : strings.tooltip.count,
          value: numberFormat(amount, 2, isMoney, locality),
          percent: numberFormat(round(toShare(amount, total), 1), 2, false, locality),
        },
        strings,
      );
    },
  });
  // These are starting values. Callers can still change them on the returned chart.
  base.headers.showTitle(true).showLegend(true).alignLegend('center');
  return base;
}
