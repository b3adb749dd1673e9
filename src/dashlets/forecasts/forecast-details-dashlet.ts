import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { DashletViewOptions } from '../base/dashlet-view';
import { ForecastChartDashlet } from './forecast-chart-dashlet';
import { compareCase, type Figures, type Progress, readFigures } from './forecast-figures';
import { canReadCase, getShownCases } from './forecast-setup';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    forecastdetails: typeof ForecastDetailsDashlet;
  }
}

interface Row {
  label: string;
  amount: string;
  /** Sets the color of the amount. */
  state?: string;
}

interface Case extends Row {
  /** The comparison with the quota, and the amount by which the case misses or exceeds it. */
  comparison: string;
  difference: string;
}

/** Shows the quota of a period, the closed amount, and the expected result of each case. */
export class ForecastDetailsDashlet extends ForecastChartDashlet<Progress> {
  override template = 'forecast-details';
  rows: Row[] = [];
  cases: Case[] = [];

  override initialize(options: DashletViewOptions): void {
    super.initialize(options);
    const { parentModel } = options;
    if (parentModel) this.listenTo(parentModel, 'change:date_closed', this.forgetFilters);
  }

  /** This dashlet shows only numbers, so it doesn't load the chart library. */
  override async loadCode(): Promise<void> {}

  override async prepareFilters(): Promise<void> {
    const closed = (await this.readParent())?.get('date_closed');
    const [options, { id }] = await Promise.all([
      this.fetchPeriods(),
      this.fetchPeriod(closed ? String(closed) : undefined),
    ]);
    const { timeperiod } = this.dashletParams;
    const [field] = Array.isArray(timeperiod) ? timeperiod : [];
    this.offerFilters([{ ...membersOf(field), name: 'selectedTimePeriod', options }], {
      selectedTimePeriod: id,
    });
  }

  /** Managers who report to another manager have two quotas: their own and that of their team. */
  get #hasTarget(): boolean {
    return this.isManager && !app.user.get('is_top_level_manager');
  }

  get #isClosedHidden(): boolean {
    return !this.isManager && !canReadCase(this.forecastBy, 'likely');
  }

  override async fetchData(): Promise<Progress> {
    const kind = this.isManager ? 'progressManager' : 'progressRep';
    const path = [this.viewState.filters.get('selectedTimePeriod'), kind, app.user.id].join('/');
    const query = { target_quota: this.isManager ? Number(this.#hasTarget) : undefined };
    return membersOf(await this.apiCall('read', app.api.buildURL('Forecasts', path, null, query)));
  }

  override showData(progress: Progress): boolean {
    const figures = readFigures(progress, this.isManager);
    this.rows = this.#describeQuota(figures, progress.target_quota_amount);
    this.cases = getShownCases(this.forecastBy).map(({ name, isReadable }) => {
      const label = getLabel(`LBL_${name.toUpperCase()}`);
      const alone = { label, comparison: '', difference: '' };
      if (!this.isManager && !isReadable) return { ...alone, amount: app.lang.get('LBL_NO_FIELD_ACCESS') };
      // The comparison includes the closed amount.
      if (this.#isClosedHidden) return { ...alone, amount: write(figures[name]) };
      const { label: words, percent = '', difference, state } = compareCase(name, figures);
      return {
        label,
        amount: words ? write(figures[name]) : getLabel('LBL_FORECAST_DETAILS_NO_DATA'),
        comparison: words ? `${getLabel(words)} ${percent}`.trim() : '',
        difference: percent ? `(${write(difference)})` : '',
        state,
      };
    });
    this.render();
    return true;
  }

  #describeQuota({ quota, closed }: Figures, target: unknown): Row[] {
    const isMissing = quota > closed;
    const hasHead = this.isManager && Boolean(app.user.get('reports_to_id'));
    const quotas = [
      ...(this.#hasTarget ? [{ label: getLabel('LBL_QUOTA'), amount: write(Number(target) || 0) }] : []),
      { label: getLabel(hasHead ? 'LBL_QUOTA_ADJUSTED' : 'LBL_QUOTA'), amount: write(quota) },
    ];
    if (this.#isClosedHidden)
      return [...quotas, { label: getLabel('LBL_CLOSED'), amount: app.lang.get('LBL_NO_FIELD_ACCESS') }];
    return [
      ...quotas,
      { label: getLabel('LBL_CLOSED'), amount: write(closed) },
      {
        label: getLabel(isMissing ? 'LBL_FORECAST_DETAILS_DEFICIT' : 'LBL_FORECAST_DETAILS_SURPLUS'),
        amount: write(Math.abs(Number(app.math.sub(quota, closed)))),
        state: isMissing ? 'below' : 'above',
      },
    ];
  }
}

const getLabel = (key: string) => app.lang.get(key, 'Forecasts');

/** These amounts arrive in the currency in which they are shown, so they aren't converted. */
const write = (amount: number) =>
  String(app.currency.formatAmountLocale(amount, app.currency.getUserCurrencyId()));
