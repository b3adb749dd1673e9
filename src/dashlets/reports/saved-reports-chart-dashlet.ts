import { isEmpty, isNumber, pickBy } from 'lodash-es';
import { checkConnection } from '../../app/utils/connection';
import type { ChartData, Direction, Margin } from '../../charts/base/chart-data';
import type { StringChanges } from '../../charts/parts/strings';
import type { SliceReader } from '../../charts/slices/slice-events';
import type { LocalityChanges } from '../../charts/utility/locality';
import { app } from '../../framework/app';
import { isOn } from '../../framework/utils/is-on';
import { membersOf, textsOf } from '../../framework/utils/members';
import { ChartDashletView } from '../charts/chart-dashlet-view';
import { getChartLocality } from '../charts/chart-locality';
import type { DrawnChart } from '../charts/chart-place';
import { getChartTexts, getOptionName } from '../charts/chart-texts';
import {
  buildFilterName,
  type ChosenPart,
  createGroupFilters,
  findModule,
  getFieldDef,
  getGroupingKey,
  isEnum,
  type PointedPart,
  toPart,
} from './group-filters';
import type { ReportAnswer } from './report-answer';
import {
  type ChartKind,
  type ChartModel,
  getChartKind,
  isPlain,
  transformDataToChartData,
} from './report-chart-data';
import type { ReportPart } from './reports-records-list-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'saved-reports-chart': typeof SavedReportsChartDashlet;
  }
}

/** The part under the pointer, in any kind of chart. */
interface PartEvent extends PointedPart {
  e: MouseEvent;
}

/** The settings that all report charts share. */
interface ReportChart<Self> extends DrawnChart {
  showTitle(isShown: boolean): Self;
  showLegend(isShown: boolean): Self;
  tooltips(areShown: boolean): Self;
  margin(margin: Partial<Margin>): Self;
  colorData(mode: string): Self;
  direction(direction: Direction): Self;
  strings(texts: StringChanges): Self;
  locality(changes: LocalityChanges): Self;
  seriesClick(handle: (data: unknown[], event: PartEvent) => void): Self;
}

/** The settings that all charts with axes share. */
interface Axes {
  xAxisLabel(label?: string): unknown;
  yAxisLabel(label?: string): unknown;
  wrapTicks(isAllowed: boolean): unknown;
  staggerTicks(isAllowed: boolean): unknown;
  rotateTicks(isAllowed: boolean): unknown;
}

/** The names of stacked bars on newer servers. */
const STACKED = ['vBarF', 'hBarF'];

/** The chart of a saved report. A tap on a part of it opens the records behind it. */
export class SavedReportsChartDashlet extends ChartDashletView<ReportAnswer> {
  /** The texts of the grouping fields' options. They never change, so they are loaded once for each field. */
  readonly #enums: NonNullable<ReportAnswer['enums']> = {};

  get reportId(): string {
    return String(this.settings.saved_report_id ?? '');
  }

  // Data

  override async fetchData(): Promise<ReportAnswer> {
    const answer = await this.fetchReport();
    await this.#fetchEnums(answer);
    return { ...answer, enums: { ...this.#enums } };
  }

  async fetchReport(): Promise<ReportAnswer> {
    const url = app.api.buildURL('Reports', 'chart', { id: this.reportId });
    // The chart checks each number when it draws it.
    return (await this.apiCall('read', url)) as ReportAnswer;
  }

  /** Loads the texts of options. Charts show these texts, but the list of records filters by their keys. */
  async #fetchEnums({ reportData = {} }: ReportAnswer): Promise<void> {
    const { group_defs: groupings = [] } = reportData;
    const loads = groupings
      .filter((grouping) => isEnum(getFieldDef(grouping, reportData)))
      .filter((grouping) => !(getGroupingKey(grouping) in this.#enums))
      .map(async (grouping) => {
        const url = app.api.buildURL(findModule(grouping, reportData), `enum/${grouping.name}`);
        this.#enums[getGroupingKey(grouping)] = textsOf(await this.apiCall('read', url));
      });
    await Promise.all(loads);
  }

  override isDataEmpty({ chartData }: ReportAnswer): boolean {
    return isEmpty(chartData?.label);
  }

  // Rendering

  /** Reads a setting of the dashlet that has two spellings. */
  #isSet(name: string): boolean {
    const [snake, camel] = [name, name.replace(/_(.)/g, (_part, letter) => letter.toUpperCase())];
    return isOn(this.settings[snake] ?? this.settings[camel]);
  }

  /** The settings that the administrator of a newer server made for this dashlet, under the chart's own names. */
  get #chartSettings(): Record<string, unknown> {
    return app.supportedFeatures.configurableSavedReportsChart ? this.settings : {};
  }

  #isChosen(name: string, isUsual: boolean): boolean {
    const { [name]: value = isUsual } = this.#chartSettings;
    return isOn(value);
  }

  #getAxisLabel(axis: 'x' | 'y'): string | undefined {
    const { [`${axis}_axis_label`]: snake, [`${axis}AxisLabel`]: camel } = this.settings;
    return this.#isSet(`show_${axis}_label`) ? String(snake ?? camel ?? '') : undefined;
  }

  override showData(answer: ReportAnswer): boolean {
    const { chartData = {} } = answer;
    const type = chartData.properties?.[0]?.type ?? '';
    const own = app.supportedFeatures.configurableSavedReportsChart && this.settings.chart_type;
    const kind = { ...getChartKind(own ? String(own) : type) };
    // As in the report itself, each bar has its own color.
    if (kind.model === 'bar' && this.#isChosen('reportView', false) && isPlain(chartData))
      kind.isGrouped = true;
    const data = transformDataToChartData(chartData, kind);
    if (isEmpty(data.data)) return false;
    const open = (event: PartEvent) => this.#openPart(toPart(event, kind), answer);
    this.#createDrawings(data, kind, open)[kind.model]();
    return true;
  }

  /** Returns a drawing function for each kind of chart. */
  #createDrawings(
    data: ChartData,
    { isHorizontal }: ChartKind,
    open: (event: PartEvent) => void,
  ): Record<ChartModel, () => void> {
    const { charts, utility } = this.charts;
    const locality = getChartLocality();
    const { chartType } = this.settings;
    const writeSlice: SliceReader = ({ series }) => series.values[0]?.label ?? series.value;
    return {
      pie: () => this.#draw(charts.pieChart().fmtValue(writeSlice), data, open),
      donut: () => this.#draw(charts.pieChart().donut(true).fmtValue(writeSlice), data, open),
      // The response doesn't say how many records are behind a slice.
      funnel: () =>
        this.#draw(
          charts
            .funnelChart()
            .fmtValue(writeSlice)
            .fmtCount(() => ''),
          data,
          open,
        ),
      // The scale of a gauge has no records.
      gauge: () => this.#draw(charts.gaugeChart(), data),
      line: () => {
        const chart = charts.lineChart().clipEdge(false);
        this.#setAxes(chart);
        chart.controls.key(getOptionName);
        this.#draw(chart, data, open);
      },
      bar: () => {
        const chart = charts
          .multibarChart()
          .vertical(!isHorizontal)
          .stacked(this.#isChosen('stacked', !chartType || STACKED.includes(String(chartType))))
          .showValues(this.#isChosen('showValues', false))
          .showControls(this.#isSet('show_controls'))
          .valueFormat((value, _index, _label, isMoney) =>
            utility.numberFormatSI(value, 0, isMoney, locality),
          )
          .reduceXTicks(this.#isChosen('reduceXTicks', false));
        this.#setAxes(chart);
        chart.controls.key(getOptionName);
        this.#draw(chart, data, open);
      },
    };
  }

  #setAxes(chart: Axes): void {
    chart.xAxisLabel(this.#getAxisLabel('x'));
    chart.yAxisLabel(this.#getAxisLabel('y'));
    chart.wrapTicks(this.#isChosen('wrapTicks', true));
    chart.staggerTicks(this.#isChosen('staggerTicks', true));
    chart.rotateTicks(this.#isChosen('rotateTicks', true));
  }

  #draw<Self extends ReportChart<Self>>(
    chart: Self,
    data: ChartData,
    open?: (event: PartEvent) => void,
  ): void {
    chart
      .showTitle(this.#isSet('show_title'))
      .showLegend(this.#isSet('show_legend'))
      .tooltips(this.#isChosen('show_tooltips', true))
      .margin(pickBy(membersOf(this.#chartSettings.margin), isNumber))
      .colorData(String(this.#chartSettings.colorData ?? 'default'))
      .direction(app.lang.direction)
      .locality(getChartLocality())
      .strings(getChartTexts());
    if (open) chart.seriesClick((_data, event) => open(event));
    this.chartPlace.draw(this.charts, chart, data);
  }

  // The records behind the chart

  #openPart(part: ChosenPart, answer: ReportAnswer): void {
    this.chartPlace.hideTooltip();
    if (!checkConnection()) return;
    const view = app.componentRegistry.getViewClass('reports-records-list');
    if (!view) return;
    const { reportData = {}, chartData, filtersDef } = answer;
    const reportModule = chartData?.properties?.[0]?.base_module ?? reportData.module ?? '';
    const initOptions = {
      reportId: this.reportId,
      reportModule,
      groupFilters: createGroupFilters(answer, part, this.getFiscalStartDate()),
      groupFiltersNameDef: buildFilterName(reportData, part),
      filtersDef,
      useSavedFilters: !filtersDef,
    } satisfies ReportPart;
    app.controller.loadScreen({
      view,
      isDynamic: true,
      fullScreen: true,
      module: reportModule,
      initOptions,
      headerConfig: { title: this.title, back: true },
      returnsWithBack: true,
    });
  }

  // For extensions

  /** Returns the first day of any fiscal year, such as "2026-04-01". Without it, fiscal years are calendar years. */
  getFiscalStartDate(): string | undefined {
    return undefined;
  }
}
