/*
 * Builds the public pie chart by joining a pie model with the shared base for charts made of
 * slices. The result is the base's draw function with the members and the forwarded model options
 * attached.
 */
import { type Forwarded, forward } from '../base/accessors';
import type { Activation } from '../base/activation';
import type { Chart } from '../base/chart';
import { createSliceChart } from '../slices/slice-chart';
import type { SliceEvent } from '../slices/slice-events';
import { type PieModel, pie } from './pie-model';

/**
 * An option missing here, such as labelSunbeamLayout, is reached through the chart's pie member.
 * The literal types also determine the forwarded methods in PieChart.
 */
const OF_MODEL = [
  'id',
  'color',
  'fill',
  'classes',
  'gradient',
  'locality',
  'textureFill',
  'getKey',
  'getValue',
  'getCount',
  'fmtKey',
  'fmtValue',
  'fmtCount',
  'showLabels',
  'showLeaders',
  'donutLabelsOutside',
  'pieLabelsOutside',
  'labelThreshold',
  'arcDegrees',
  'rotateDegrees',
  'minRadius',
  'maxRadius',
  'fixedRadius',
  'startAngle',
  'endAngle',
  'donut',
  'hole',
  'holeFormat',
  'donutRatio',
] as const;

export interface PieChart
  extends Chart<PieChart, SliceEvent>,
    Forwarded<PieModel, (typeof OF_MODEL)[number], PieChart>,
    Activation {
  pie: PieModel;
}

/** Shows each series as a share of the total, in a pie or donut. */
export function pieChart(): PieChart {
  const model = pie();
  const base = createSliceChart({
    // A function, because the chart is assigned only after the base exists.
    self: (): PieChart => chart,
    model,
    type: 'pie',
    gradientFill: () => model.gradientFill,
  });
  const chart: PieChart = Object.assign(base.draw, {
    ...base.members,
    ...base.activation,
    ...forward(model, OF_MODEL, () => chart),
    pie: model,
  });
  return chart;
}
