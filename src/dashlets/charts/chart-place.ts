import type { ChartData } from '../../charts/base/chart-data';
import type { Drawable } from '../../charts/base/selections';
import type { loadCharts } from '../../charts/load-charts';
import type { Menu } from '../../charts/parts/menu';
import { app } from '../../framework/app';
import { holdForTooltip } from './hold-for-tooltip';

export type Charts = Awaited<ReturnType<typeof loadCharts>>;

type Legend = Pick<Menu, 'rowsCount'>;

/** The parts of a chart that a dashlet uses, whatever its kind. */
export interface DrawnChart<Data = ChartData> {
  (elements: Drawable<SVGSVGElement, Data>): void;
  render(): void;
  /** A tree has neither series that can be hidden, nor options, nor a legend. */
  hiddenKeys?(keys: Set<string>): unknown;
  selectedOptions?(keys: Set<string>): unknown;
  legend?: Legend;
  /** A second legend. */
  barLegend?: Legend;
  dispatch: { call(type: 'tooltipHide', that?: object): void };
}

/** What the place needs of a chart to keep it in shape. */
export type FollowedChart = Pick<DrawnChart, 'render' | 'dispatch' | 'legend' | 'barLegend'>;

const LEGEND_ROWS = 4;

/**
 * The element in which a dashlet draws its chart. The chart adapts to the size of the element, also when the user
 * rotates the phone.
 */
export class ChartPlace {
  #element?: HTMLElement;
  readonly #svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  readonly #resizes = new ResizeObserver(() => this.#fit());
  /** What the user has chosen in the chart. Each new chart gets it, because the choices outlast the data. */
  readonly #hiddenKeys = new Set<string>();
  readonly #selectedOptions = new Set<string>();
  #size = '';
  #chart?: FollowedChart;
  readonly #adapt: () => void;

  /** `adapt` is called when the place has another size, and can do more than draw the chart again. */
  constructor(adapt?: () => void) {
    this.#adapt =
      adapt ??
      (() => {
        this.limitLegends();
        this.redraw();
      });
    this.#svg.classList.add('fravel');
  }

  /** Moves the chart to another element after the dashlet was redrawn. */
  moveTo(element: HTMLElement): void {
    this.#resizes.disconnect();
    this.#element = element;
    element.replaceChildren(this.#svg);
    holdForTooltip(element);
    this.#resizes.observe(element);
  }

  /** Draws a chart and replaces the previous one. */
  draw<Data = ChartData>({ drawOn }: Charts, chart: DrawnChart<Data>, data: Data): void {
    this.hideTooltip();
    this.#svg.replaceChildren();
    this.follow(chart);
    chart.hiddenKeys?.(this.#hiddenKeys);
    chart.selectedOptions?.(this.#selectedOptions);
    drawOn(this.#svg, chart, data);
  }

  /** Adapts a chart to the size of the place, also one that its dashlet has drawn here itself. */
  follow(chart: FollowedChart): void {
    this.#chart = chart;
    this.limitLegends();
    this.#size = this.#measure();
  }

  limitLegends(): void {
    const { legend, barLegend } = this.#chart ?? {};
    for (const each of [legend, barLegend]) each?.rowsCount(getLegendRows());
  }

  redraw(): void {
    this.#chart?.render();
  }

  /** Also ends the highlight below the pointer: a tap that opens another screen leaves without a "mouseout". */
  hideTooltip(): void {
    const leave = () => new MouseEvent('mouseout', { bubbles: true });
    for (const part of this.#svg.querySelectorAll('.hover')) part.dispatchEvent(leave());
    this.#chart?.dispatch.call('tooltipHide', this.#chart);
  }

  destroy(): void {
    this.hideTooltip();
    this.#resizes.disconnect();
  }

  #fit(): void {
    const size = this.#measure();
    // A hidden dashlet has no size.
    if (size === this.#size || !this.#element?.clientWidth) return;
    this.#size = size;
    // Its part of the chart moves.
    this.hideTooltip();
    this.#adapt();
  }

  #measure(): string {
    return `${this.#element?.clientWidth} × ${this.#element?.clientHeight}`;
  }
}

/** A phone in landscape has no room for a tall legend. */
function getLegendRows(): number {
  // The app is notified of the rotation only after the chart has its new size, so this asks the browser.
  const isLying = matchMedia('(orientation: landscape)').matches;
  return isLying && !app.isTablet ? 1 : LEGEND_ROWS;
}
