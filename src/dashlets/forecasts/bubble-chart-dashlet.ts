import { isEmpty, mapKeys, sortBy } from 'lodash-es';
import { getForecastModule } from '../../app/utils/forecasts';
import { buildRoute } from '../../app/utils/routes';
import type { BubbleItem } from '../../charts/bubble/bubble-data';
import { app } from '../../framework/app';
import { escapeHtml } from '../../framework/utils';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { ChartDashletView } from '../charts/chart-dashlet-view';
import { getChartLocality } from '../charts/chart-locality';
import { getChartTexts } from '../charts/chart-texts';
import { describeValues } from '../charts/describe-values';
import { getClosingPeriod } from './closing-period';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    bubblechart: typeof BubbleChartDashlet;
  }
}

/** A deal in the server's response. */
interface Deal {
  id?: string;
  name?: string;
  date_closed?: string;
  base_rate?: unknown;
  currency_id?: string;
  account_name?: string;
  assigned_user_name?: string;
  sales_stage?: string;
  probability?: unknown;
  [field: string]: unknown;
}

const FIELDS = [
  'id',
  'name',
  'account_name',
  'base_rate',
  'currency_id',
  'assigned_user_name',
  'date_closed',
  'probability',
  'account_id',
  'sales_stage',
  'commit_stage',
];
const SHOWN_DEALS = 10;
const LOADED_DEALS = 100;

/** The largest deals that will close soon, by date. */
export class BubbleChartDashlet extends ChartDashletView<{ records?: Deal[] }> {
  readonly forecastBy = getForecastModule();

  get #amountField(): string {
    return this.forecastBy === 'Opportunities' ? 'amount' : 'likely_case';
  }

  override updateFiltersViewState(): void {
    const { filter_duration } = this.dashletParams;
    const field = membersOf(Array.isArray(filter_duration) ? filter_duration[0] : undefined);
    const named =
      typeof field.options === 'string' ? app.lang.getAppListStrings(field.options) : field.options;
    const options = isEmpty(named)
      ? app.lang.getAppListStrings('generic_timeperiod_options')
      : membersOf(named);
    const [first] = Object.keys(options);
    this.offerFilters([{ ...field, name: 'filter_duration', options }], { filter_duration: first });
  }

  /** Managers see the deals of their whole team. */
  get #isOfTeam(): boolean {
    return this.isManager && !this.viewState.myItemsOnly;
  }

  override isDataEmpty({ records }: { records?: Deal[] }): boolean {
    return isEmpty(records);
  }

  override async fetchData(): Promise<{ records?: Deal[] }> {
    const { begin, end } = getClosingPeriod(this.viewState.filters.get('filter_duration'));
    const filter: object[] = [{ date_closed: { $gte: begin } }, { date_closed: { $lte: end } }];
    if (!this.#isOfTeam) filter.push({ $owner: '' });
    const fields = [...FIELDS, this.#amountField].join(',');
    const query = { filter, fields, max_num: LOADED_DEALS, order_by: `${this.#amountField}:desc` };
    const answer = await this.apiCall('read', app.api.buildURL(this.forecastBy, '', null, query));
    // The server sorts by the plain numbers, whatever their currency is.
    const deals = sortBy(recordsOf(answer), (deal) => -this.#getBaseAmount(deal));
    return { records: deals.slice(0, SHOWN_DEALS) };
  }

  override showData({ records = [] }: { records?: Deal[] }): boolean {
    const isByStage = this.isManager && this.viewState.myItemsOnly;
    const chart = this.charts.charts
      .bubbleChart()
      .showTitle(false)
      .colorData('class', { step: 2 })
      .groupBy(({ stage, owner }) => (isByStage ? stage : owner))
      .filterBy(({ probability }) => probability)
      .direction(app.lang.direction)
      .locality(getChartLocality())
      .strings(getChartTexts())
      .tooltipContent(({ point }) => this.#describe(records.find(({ id }) => id === point.id)))
      .seriesClick((_data, { point }) => this.#openRecord(String(point.id)));
    this.chartPlace.draw(this.charts, chart, {
      properties: { xDataType: 'datetime', yDataType: 'string' },
      data: records.map((deal) => this.#toBubble(deal)),
    });
    return true;
  }

  #toBubble(deal: Deal): BubbleItem {
    const { id, date_closed, assigned_user_name, probability } = deal;
    return {
      id,
      x: date_closed,
      y: Math.round(this.#getBaseAmount(deal)),
      stage: this.#getStage(deal),
      owner: assigned_user_name,
      probability: Math.trunc(Number(probability) || 0),
    };
  }

  #getAmount(deal: Deal): number {
    return Math.trunc(Number(deal[this.#amountField]) || 0);
  }

  /** Returns the amount in the company's currency, so that deals can be compared. */
  #getBaseAmount(deal: Deal): number {
    return this.#getAmount(deal) / (Number(deal.base_rate) || 1);
  }

  #getStage({ sales_stage = '' }: Deal): string {
    const { options = 'sales_stage_dom' } =
      app.metadata.getField({ module: this.forecastBy, name: 'sales_stage' }) ?? {};
    return app.lang.getAppListStrings(String(options))[sales_stage] ?? sales_stage;
  }

  #describe(deal: Deal = {}): string {
    const {
      name = '',
      account_name = '',
      assigned_user_name = '',
      probability,
      date_closed,
      currency_id,
    } = deal;
    const values = {
      account_name,
      assigned_user_name,
      sales_stage: this.#getStage(deal),
      probability: `${probability}%`,
      date_closed: app.date(date_closed).formatUser(true),
      [this.#amountField]: String(app.currency.formatAmountLocale(this.#getAmount(deal), currency_id, 0)),
    };
    const getLabel = (field: string) =>
      app.lang.get(
        app.metadata.getField({ module: this.forecastBy, name: field })?.vname ?? field,
        this.forecastBy,
      );
    return `<h3>${escapeHtml(name)}</h3>${describeValues(mapKeys(values, (_value, field) => getLabel(field)))}`;
  }

  #openRecord(id: string): void {
    app.controller.navigate(buildRoute({ module: this.forecastBy, id }), { initiator: this.navigationName });
  }
}
