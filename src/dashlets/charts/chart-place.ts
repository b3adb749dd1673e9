import type { ChartData, ChartSeries } from '../../charts/base/chart-data';
import type { Drawable } from '../../charts/base/selections';
import type { loadCharts } from '../../charts/load-charts';
import type { Menu } from '../../charts/parts/menu';
import { app } from '../../framework/app';
import { holdForTooltip } from './hold-for-tooltip';

export type Charts = Awaited<ReturnType<typeof loadCharts>>;

type Legend = Pick<Menu, 'rowsCount'>;

/** What a dashlet does with its chart, whichever kind it is. */
export interface DrawnChart<Item = ChartSeries> {
  (elements: Drawable<SVGSVGElement, ChartData<Item>>): void;
  render(): void;
  legend: Legend;
  /** A second legend. */
  barLegend?: Legend;
  dispatch: { call(type: 'tooltipHide', that?: object): void };
}

const LEGEND_ROWS = 4;

/** Where a dashlet draws its chart. The chart follows the size of the place, also when the phone is turned. */
export class ChartPlace {
  readonly #svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  readonly #resizes = new ResizeObserver(() => this.#fit());
  #size = '';
  #layOut = () => {};
  #hideTooltip = () => {};

  constructor() {
    this.#svg.classList.add('fravel');
  }

  /** Puts the chart into another element, for a dashlet that is drawn anew. */
  moveTo(element: HTMLElement): void {
    this.#resizes.disconnect();
    element.replaceChildren(this.#svg);
    holdForTooltip(element);
    this.#resizes.observe(element);
  }

  /** Draws a chart in place of the one before. */
  draw<Item = ChartSeries>({ drawOn }: Charts, chart: DrawnChart<Item>, data: ChartData<Item>): void {
    this.hideTooltip();
    this.#svg.replaceChildren();
    this.#hideTooltip = () => chart.dispatch.call('tooltipHide', chart);
    const limitLegends = () => {
      for (const legend of [chart.legend, chart.barLegend]) legend?.rowsCount(getLegendRows());
    };
    this.#layOut = () => {
      limitLegends();
      chart.render();
    };
    limitLegends();
    drawOn(this.#svg, chart, data);
    this.#size = this.#measure();
  }

  hideTooltip(): void {
    this.#hideTooltip();
  }

  destroy(): void {
    this.hideTooltip();
    this.#resizes.disconnect();
  }

  #fit(): void {
    const size = this.#measure();
    // A dashlet that is out of sight has no size.
    if (size === this.#size || !this.#svg.clientWidth) return;
    this.#size = size;
    this.#layOut();
  }

  #measure(): string {
    return `${this.#svg.clientWidth} × ${this.#svg.clientHeight}`;
  }
}

/** A phone on its side has no room for a high legend. */
function getLegendRows(): number {
  // The app hears that it was turned a while after the chart has got its new size.
  const isLying = matchMedia('(orientation: landscape)').matches;
  return isLying && !app.isTablet ? 1 : LEGEND_ROWS;
}
