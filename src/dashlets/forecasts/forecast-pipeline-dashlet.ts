/*
 * Draws a funnel with one step for each sales stage, for a chosen period and visibility. The
 * period filter depends on the setup: with forecasts, the periods are fetched, and without them, a
 * fixed list of the app takes their place. The fetched steps keep the server's stage keys and
 * amounts until they are drawn, when the keys become texts and the amounts are converted to the
 * user's currency.
 */
import { isEmpty } from 'lodash-es';
import { isAccessibleModule, isModuleVisible } from '../../app/utils/modules';
import type { ChartData } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { DashletViewOptions } from '../base/dashlet-view';
import {
  getChartLocality,
  toUserCurrency,
  writeUserAmount,
  writeUserPercent,
} from '../charts/chart-locality';
import { getChartTexts } from '../charts/chart-texts';
import { describeValues } from '../charts/describe-values';
import { ForecastChartDashlet } from './forecast-chart-dashlet';
import { getForecastConfig } from './forecast-setup';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'forecast-pipeline': typeof ForecastPipelineDashlet;
  }
}

/**
 * jQuery takes a bare number for min-height as pixels, so five stages ask for at least 5 × 42 =
 * 210 pixels.
 */
const STEP_HEIGHT = 42;

/** Shows the total amount of the deals in each stage. */
export class ForecastPipelineDashlet extends ForecastChartDashlet<ChartData> {
  override isDataEmpty({ data }: ChartData): boolean {
    return isEmpty(data);
  }

  override initialize(options: DashletViewOptions): void {
    // Has to come first, as the next step builds on the setup that exists by then.
    super.initialize(options);
    // Deals have stages even without forecasts. Servers that support periods here respond in that case too.
    if (this.#periodField) this.setup = { ...this.setup, notSetUp: '' };
  }

  get #periodField(): unknown {
    const { timeperiod } = app.metadata.getView('Forecasts', 'forecast-pipeline') ?? {};
    // Only the first entry of the list counts. Without a list there is no period field, and the
    // setup notice then stays as it is.
    return Array.isArray(timeperiod) ? timeperiod[0] : undefined;
  }

  override async prepareFilters(): Promise<void> {
    const list = 'generic_timeperiod_options';
    // Both branches yield the same pair: the options, and the id to preselect. The fixed list
    // preselects its first key.
    const [options, id] = getForecastConfig().is_setup
      ? await Promise.all([this.fetchPeriods(), this.fetchPeriod().then((period) => period.id)])
      : [app.lang.getAppListStrings(list), app.lang.getAppListKeys(list)[0]];
    const field = this.#periodField;
    this.offerFilters([{ ...membersOf(field), name: 'selectedTimePeriod', options }], {
      selectedTimePeriod: id,
    });
  }

  override async fetchData(): Promise<ChartData> {
    // Without access to these modules, there are no deals to show.
    if (!isAccessibleModule('Opportunities') && !isModuleVisible('RevenueLineItems')) return {};
    const { filters, visibility = 'user' } = this.viewState;
    const path = ['chart', 'pipeline', filters.get('selectedTimePeriod'), visibility].join('/');
    // The chart checks each number when it draws it.
    return (await this.apiCall('read', app.api.buildURL(this.forecastBy, path))) as ChartData;
  }

  override showData({ properties = {}, data = [] }: ChartData): boolean {
    const stages = app.lang.getAppListStrings('sales_stage_dom');
    // Converted like the amounts of the steps, so that the shares below compare amounts in one
    // currency.
    const total = toUserCurrency(properties.total);
    const getLabel = (key: string) => app.lang.get(key, 'Forecasts');
    const chart = this.charts.charts
      .funnelChart()
      .showTitle(false)
      .wrapLabels(false)
      .colorData('class', { step: 2 })
      .direction(app.lang.direction)
      .locality(getChartLocality())
      .strings(getChartTexts())
      .fmtValue(({ series }) => writeUserAmount(Number(series.value)))
      .tooltipContent(({ key, series }) => {
        const value = Number(series.value);
        // A total of 0 would mean dividing by zero, so the share is then 100. Otherwise an amount
        // of 25 out of 200 gives 12.5.
        const share = total ? this.charts.utility.round((100 * value) / total, 1) : 100;
        return describeValues({
          [getLabel('LBL_SALES_STAGE')]: String(key),
          [getLabel('LBL_AMOUNT')]: writeUserAmount(value),
          [getLabel('LBL_PERCENT')]: writeUserPercent(share),
        });
      });
    // On a phone in landscape, the dashlet scrolls.
    this.$('.fv-chart').css('min-height', STEP_HEIGHT * data.length);
    // The steps are copied, so the fetched data keeps its keys and amounts and can be drawn again
    // without converting twice. A stage without a text keeps its key.
    this.chartPlace.draw(this.charts, chart, {
      properties: { ...properties, title: '', yDataType: 'currency' },
      data: data.map((step) => ({
        ...step,
        key: stages[String(step.key)] ?? step.key,
        value: toUserCurrency(step.value),
      })),
    });
    return true;
  }
}
