import { type Forwarded, forward } from '../base/accessors';
import { type Activation, activateSlices } from '../base/activation';
import { type Chart, createChart } from '../base/chart';
import type { ChartData, ChartProperties } from '../base/chart-data';
import { single } from '../parts/tooltip';
import { prepareSlices, type SliceSeries } from '../slices/slice-data';
import type { SliceEvent } from '../slices/slice-events';
import { translation } from '../utility/geometry';
import { numberFormat, round, toAmount, toShare } from '../utility/numbers';
import { type PieModel, pie } from './pie-model';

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

/** Shows what each series is of the whole, as a pie or a ring. */
export function pieChart(): PieChart {
  const model = pie();
  const base = createChart({
    self: (): PieChart => chart,
    model,
    type: () => 'pie',
    layers: () => ['fv-pie-wrap'],
    activate: activateSlices,
    prepare: (data: Required<ChartData>) => prepareSlices(data, chart.strings().noLabel),
    gradientFill: () => model.gradientFill,
    draw({ wrap, width, height, top }, series: SliceSeries[]) {
      model.width(width).height(height);
      wrap
        .select<SVGGElement>('.fv-pie-wrap')
        .attr('transform', translation(0, top))
        .datum(series)
        .call(model);
    },
    tooltipContent(event: SliceEvent, { total = 0, yDataType }: ChartProperties) {
      const { tooltip } = chart.strings();
      const isMoney = yDataType === 'currency';
      const amount = toAmount(model.getValue()(event));
      return single(
        {
          key: String(model.fmtKey()(event)),
          label: isMoney ? tooltip.amount : tooltip.count,
          value: numberFormat(amount, 2, isMoney, model.locality()),
          percent: numberFormat(round(toShare(amount, total), 1), 2, false, model.locality()),
        },
        chart.strings(),
      );
    },
  });
  base.headers.showTitle(true).showLegend(true).alignLegend('center');
  const chart: PieChart = Object.assign(base.draw, {
    ...base.members,
    ...base.activation,
    ...forward(model, OF_MODEL, () => chart),
    pie: model,
  });
  return chart;
}
