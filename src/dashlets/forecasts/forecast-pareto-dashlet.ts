/*
 * Draws the deals that a user or team expects to close as bars, with a running total and a quota.
 * The filters come first, as preparing them also notes the server's current period, which the data
 * request may need. The fetched worksheet is then turned into chart data and drawn. Whether the
 * chart is of a team is worked out afresh from the visibility at each step. That decides the
 * requested module, the drawing function, the stacking and the captions, so these have to agree
 * for any one worksheet.
 */
import { isEmpty } from 'lodash-es';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { membersOf, textsOf } from '../../framework/utils/members';
import type { Visibility } from '../base/dashlet-states';
import { getChartLocality, writeUserAmount, writeUserPercent } from '../charts/chart-locality';
import { getChartTexts } from '../charts/chart-texts';
import { describeValues } from '../charts/describe-values';
import { ForecastChartDashlet } from './forecast-chart-dashlet';
import { getForecastConfig, getShownCases } from './forecast-setup';
import { drawOwnWorksheet, drawTeamWorksheet, type Worksheet } from './worksheet-chart';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'forecast-pareto': typeof ForecastParetoDashlet;
  }
}

/** Shows what a user or their team expects to close in a period, compared with the quota. */
export class ForecastParetoDashlet extends ForecastChartDashlet<Worksheet> {
  /** The server's current period. It isn't a filter, because cached data restores the filters of an earlier period. */
  #periodId = '';

  override isDataEmpty({ data }: Worksheet): boolean {
    return isEmpty(data);
  }

  /** Managers see the forecasts of their team. */
  get #isOfTeam(): boolean {
    return this.isManager && this.viewState.visibility === 'group';
  }

  /**
   * A filter without a choice reads as an empty string, not as the text "undefined".
   */
  #getFilter(name: string): string {
    return String(this.viewState.filters.get(name) ?? '');
  }

  // Filters

  override async prepareFilters(): Promise<void> {
    const url = app.api.buildURL('Forecasts', 'init');
    // Neither request needs the other's result, so they run together. If one fails, this method
    // rejects before it sets the period or offers the filters.
    const [start] = await Promise.all([this.apiCall('read', url), this.readParent()]);
    const { defaultSelections } = membersOf(start);
    const { timeperiod_id: period, dataset = 'likely', group_by = 'forecast' } = membersOf(defaultSelections);
    this.#periodId = String(membersOf(period).id ?? '');
    this.offerFilters(this.#getFields(), { dataset, group_by });
  }

  #getFields(): ViewField[] {
    // The spread makes a copy, so the name and options added below don't alter the dashlet's own
    // parameters.
    const dataset: ViewField = { ...membersOf(this.dashletParams.dataset) };
    const groupBy: ViewField = { ...membersOf(this.dashletParams.group_by) };
    const datasets = app.lang.getAppListStrings(String(dataset.options ?? ''));
    // Cases whose amounts the user may not read aren't offered. If worst and likely are shown but
    // only likely is readable, likely is the single option, under its plain name if the list has
    // no text for it.
    const readable = getShownCases(this.forecastBy).filter(({ isReadable }) => isReadable);
    const options = Object.fromEntries(readable.map(({ name }) => [name, datasets[name] ?? name]));
    return [
      { ...groupBy, name: 'group_by' },
      { ...dataset, name: 'dataset', options },
    ];
  }

  override renderDashletOptions(): void {
    super.renderDashletOptions();
    this.#showGrouping();
  }

  override changeVisibility(visibility: Visibility): void {
    super.changeVisibility(visibility);
    // Comes after the base class has handled the change, because the team check reads the
    // visibility from the view state.
    this.#showGrouping();
  }

  /** The chart of a team is always grouped by its members. */
  #showGrouping(): void {
    // Hides the control only. The chosen grouping stays in the filters, where the team chart
    // ignores it.
    this.$('.filter.group_by').toggle(!this.#isOfTeam);
  }

  /** What the bars are grouped by. */
  #getCaption(): string {
    const [dataset, groupBy] = [this.dashletParams.dataset, this.dashletParams.group_by].map(membersOf);
    // The series of a team chart are named after estimates, not groups, so the label of the
    // dataset goes with them.
    if (this.#isOfTeam) return app.lang.get(String(dataset?.label), 'Forecasts');
    const chosen = this.#getFilter('group_by');
    if (chosen === 'probability') return `${app.lang.get('LBL_OW_PROBABILITY', 'Forecasts')} (%)`;
    const options = app.lang.getAppListStrings(String(groupBy?.options ?? ''));
    return options[chosen] ?? app.lang.get('LBL_SALES_STAGE', 'Forecasts');
  }

  // Data

  override async fetchData(): Promise<Worksheet> {
    const module = this.#isOfTeam ? 'ForecastManagerWorksheets' : 'ForecastWorksheets';
    const closed = this.options.parentModel?.get('date_closed_timestamp');
    // A closing date on the parent record wins over the current period. Without one, or if it is
    // 0, the period's id takes its place.
    const path = ['chart', closed || this.#periodId, app.user.id].join('/');
    const query = { no_data: false, target_quota: this.isManager ? 0 : undefined };
    // The chart checks each number when it draws it.
    return (await this.apiCall('read', app.api.buildURL(module, path, null, query))) as Worksheet;
  }

  override showData(worksheet: Worksheet): boolean {
    const dataset = this.#getFilter('dataset');
    const groupBy = this.#getFilter('group_by');
    const { buckets_dom = '', sales_stage_lost } = getForecastConfig();
    // The keys are needed, not the translated texts, as they are compared with the forecast value
    // of each deal. A list without entries lets deals of every likelihood through.
    const ranges = Object.keys(app.lang.getAppListStrings(buckets_dom));
    const lostStages = Object.values(textsOf(sales_stage_lost));
    const data = this.#isOfTeam
      ? drawTeamWorksheet(worksheet, dataset)
      : drawOwnWorksheet(worksheet, { dataset, groupBy, ranges, lostStages });
    // Stops before a chart is built. Both drawing functions return an empty list if they have
    // nothing to draw.
    if (isEmpty(data.data)) return false;
    const getLabel = (key: string) => app.lang.get(key, 'Forecasts');
    const texts = getChartTexts();
    const chart = this.charts.charts
      .paretoChart()
      .stacked(!this.#isOfTeam)
      .wrapTicks(true)
      .direction(app.lang.direction)
      .locality(getChartLocality())
      .strings({ ...texts, barLegend: texts.legend, lineLegend: texts.legend })
      .tooltipBar((key, percent, value) =>
        describeValues({
          [this.#getCaption()]: key,
          [getLabel('LBL_AMOUNT')]: writeUserAmount(value),
          // The bars of a team member are two estimates of the same deals, which don't add up.
          ...(!this.#isOfTeam && { [getLabel('LBL_PERCENT')]: writeUserPercent(percent) }),
        }),
      )
      .tooltipLine((key, _percent, value) =>
        describeValues({ [getLabel('LBL_CUMULATIVE_TOTAL')]: '', [key]: writeUserAmount(value) }),
      )
      .tooltipQuota((key, _percent, value) => describeValues({ [key]: writeUserAmount(value) }));
    this.chartPlace.draw(this.charts, chart, data);
    return true;
  }
}
