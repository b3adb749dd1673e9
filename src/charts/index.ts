import './charts.css';
import { drawOn } from './base/draw-on';
import { bubbleChart } from './bubble/bubble-chart';
import { funnelChart } from './funnel/funnel-chart';
import { funnel } from './funnel/funnel-model';
import { gaugeChart } from './gauge/gauge-chart';
import { gauge } from './gauge/gauge-model';
import { lineChart } from './line/line-chart';
import { line } from './line/line-model';
import { multibarChart } from './multibar/multibar-chart';
import { multibar } from './multibar/multibar-model';
import { scroller } from './multibar/scroller';
import { paretoChart } from './pareto/pareto-chart';
import { axis } from './parts/axis';
import { headers } from './parts/headers';
import { menu } from './parts/menu';
import { language } from './parts/strings';
import * as tooltip from './parts/tooltip';
import { pieChart } from './pie/pie-chart';
import { pie } from './pie/pie-model';
import { scatter } from './scatter/scatter-model';
import { areValuesDiscrete, transform } from './transform/transform';
import { treeChart } from './tree/tree-chart';
import * as utility from './utility';

/*
 * To add a chart, create a folder with a model and the chart. The model draws the plot into a group. The chart passes
 * the model and its hooks to `createChart` (see `pie/`). Add both to the list below, put their styles into
 * `charts.css`, and show the chart with normal and unusual data in `gallery/exhibits.ts`. Keep layout calculations in a
 * separate file whose functions receive measured sizes.
 *
 * Get the parts of a shape with `select`, which gives them the new data of the shape. `selectChildren` and `selectAll`
 * leave them with the data of the first drawing.
 */

/** The public interface of the chart library. Extensions reach it through the window object. */
export const fravel = {
  version: '0.8.2',
  build: 'kvl',
  development: false,
  drawOn,
  utility,
  tooltip,
  language,
  models: { axis, funnel, gauge, headers, line, menu, multibar, pie, scatter, scroller },
  charts: {
    bubbleChart,
    funnelChart,
    gaugeChart,
    lineChart,
    multibarChart,
    paretoChart,
    pieChart,
    treeChart,
  },
  transform: Object.assign(transform, { areValuesDiscrete }),
};
