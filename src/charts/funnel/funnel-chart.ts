/*
 * Joins the general slice chart with the funnel model, so that one object both draws and carries
 * the settings. Names in the list are forwarded to the model, while the slice chart supplies the
 * other members.
 */
import { type Forwarded, forward } from '../base/accessors';
import type { Activation } from '../base/activation';
import type { Chart } from '../base/chart';
import { createSliceChart } from '../slices/slice-chart';
import type { SliceEvent } from '../slices/slice-events';
import { type FunnelModel, funnel } from './funnel-model';

/**
 * The interface takes its forwarded members from these literal types, so a name added here changes
 * both the type and the object.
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
  'yScale',
  'yDomain',
  'forceY',
  'wrapLabels',
  'minLabelWidth',
] as const;

export interface FunnelChart
  extends Chart<FunnelChart, SliceEvent>,
    Forwarded<FunnelModel, (typeof OF_MODEL)[number], FunnelChart>,
    Activation {
  funnel: FunnelModel;
}

/** Shows how amounts shrink from stage to stage. The first series is the narrow bottom. */
export function funnelChart(): FunnelChart {
  const model = funnel();
  const base = createSliceChart({
    // A function, because `chart` is assigned only after this call has returned.
    self: (): FunnelChart => chart,
    model,
    type: 'funnel',
    gradientFill:
      ({ orientation = 'vertical', position = 'middle' }) =>
      (series, index) =>
        model.gradientFill(series, index, { orientation, position }),
    tellsState: true,
  });
  const chart: FunnelChart = Object.assign(base.draw, {
    ...base.members,
    ...base.activation,
    ...forward(model, OF_MODEL, () => chart),
    funnel: model,
  });
  return chart;
}
