import type { ChartSeries } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import type { DashletViewOptions } from '../base/dashlet-view';
import { ChartDashletView } from './chart-dashlet-view';
import { getChartLocality } from './chart-locality';
import { getChartTexts } from './chart-texts';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    donutchart: typeof DonutChartDashlet;
  }
}

/** All slices, the one that was tapped, and the chart. */
export type SliceTap = [slices: unknown[], tap: { series: ChartSeries }, chart: unknown];

export interface DonutChartOptions extends DashletViewOptions {
  onSegmentClick?: (...tap: SliceTap) => void;
}

/** A donut or pie chart with the total in the middle. */
export class DonutChartDashlet<Answer extends object = object> extends ChartDashletView<Answer> {
  declare options: DonutChartOptions;
  isDonut = true;
  isLegendVisible = false;
  areLabelsVisible = true;

  /** Converts the response to slices. */
  getSlices(_answer: Answer): ChartSeries[] {
    return this.chartData?.data ?? [];
  }

  getTotal(answer: Answer): number {
    const sum = this.getSlices(answer).reduce((total, { value }) => total + Number(value), 0);
    return this.total || sum;
  }

  override isDataEmpty(answer: Answer): boolean {
    return this.getTotal(answer) === 0;
  }

  /** Called when the user taps a slice. */
  onSegmentClick(...tap: SliceTap): void {
    this.options.onSegmentClick?.(...tap);
  }

  // For extensions that load with callbacks

  /** The number in the middle. */
  total = 0;

  override readAnswer(answer: Answer): void {
    this.total = 0;
    this.evaluateResult(answer);
  }

  /** Sets `chartData` to the slices, and `total` if it isn't their sum. */
  evaluateResult(_answer: Answer): void {}

  override showData(answer: Answer): boolean {
    const data = this.getSlices(answer);
    const chart = this.charts.charts
      .pieChart()
      .margin({ top: 20, right: 20, bottom: 25, left: 20 })
      .donut(this.isDonut)
      .donutLabelsOutside(true)
      .donutRatio(0.447)
      .maxRadius(200)
      .hole(this.getTotal(answer))
      .showTitle(false)
      .showLabels(this.areLabelsVisible)
      .showLegend(this.isLegendVisible)
      .colorData('data')
      .direction(app.lang.direction)
      .locality(getChartLocality())
      .strings(getChartTexts());
    // Screen readers announce slices as buttons only if a tap does something.
    if (this.options.onSegmentClick || this.onSegmentClick !== DonutChartDashlet.prototype.onSegmentClick)
      chart.seriesClick((slices, tap, own) => this.onSegmentClick(slices, tap, own));
    this.chartPlace.draw(this.charts, chart, { data });
    return true;
  }
}
