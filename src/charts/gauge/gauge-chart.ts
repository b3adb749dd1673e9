/*
 * Builds the gauge chart by joining the gauge model to the shared base for charts of slices. When
 * data arrives, the base calls the hook below, which lays the bands end to end and hands the model
 * its scale and pointer value. Settings named in the list are forwarded to the model, but return
 * the chart when set.
 */
import { type Forwarded, forward } from '../base/accessors';
import type { Chart } from '../base/chart';
import { createSliceChart } from '../slices/slice-chart';
import type { SliceEvent } from '../slices/slice-events';
import { toAmount } from '../utility/numbers';
import { type GaugeModel, gauge, layOutBands } from './gauge-model';

const OF_MODEL = [
  'id',
  'x',
  'y',
  'color',
  'fill',
  'classes',
  'gradient',
  'locality',
  'getKey',
  'getValue',
  'getCount',
  'fmtKey',
  'fmtValue',
  'fmtCount',
  'showLabels',
  'showPointer',
  'setPointer',
  'ringWidth',
  'labelThreshold',
  'maxValue',
  'minValue',
] as const;

export interface GaugeChart
  extends Chart<GaugeChart, SliceEvent>,
    Forwarded<GaugeModel, (typeof OF_MODEL)[number], GaugeChart> {
  gauge: GaugeModel;
}

/** Shows a value on a scale. Each series is a section of the scale. */
export function gaugeChart(): GaugeChart {
  const model = gauge();
  const base = createSliceChart({
    self: (): GaugeChart => chart,
    model,
    type: 'gauge',
    gradientFill: () => model.gradientFill,
    // setPointer comes last because, on a chart that is already drawn, it redraws the needle at
    // once and needs the new scale for its angle.
    complete(all, { value, yDataType }) {
      model
        .isMoney(yDataType === 'currency')
        .minValue(0)
        .maxValue(layOutBands(all))
        .setPointer(toAmount(value));
    },
  });
  // The user can't switch off parts of the scale.
  base.headers.legend.selectable(false);
  const chart: GaugeChart = Object.assign(base.draw, {
    ...base.members,
    ...forward(model, OF_MODEL, () => chart),
    gauge: model,
  });
  return chart;
}
