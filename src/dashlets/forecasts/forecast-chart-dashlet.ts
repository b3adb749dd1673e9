import { getForecastModule } from '../../app/utils/forecasts';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { textsOf } from '../../framework/utils/members';
import type { DashletViewOptions } from '../base/dashlet-view';
import { readParentRecord } from '../base/explained-error';
import { ChartDashletView } from '../charts/chart-dashlet-view';
import { getSetupNotice, type SetupNotice } from './forecast-setup';

/** When a deal closes, as a day and in seconds: by that it belongs to a period. */
const CLOSING_FIELDS = ['date_closed', 'date_closed_timestamp'];

/** A dashlet about forecasts. Where these aren't set up, it says so and asks the server for nothing. */
export abstract class ForecastChartDashlet<Answer extends object = object> extends ChartDashletView<Answer> {
  override template = 'forecast-dashlet';
  /** The module whose records the forecasts add up. */
  forecastBy = '';
  declare setup: SetupNotice;

  override initialize(options: DashletViewOptions): void {
    this.forecastBy = getForecastModule();
    this.setup = getSetupNotice();
    super.initialize(options);
  }

  override async loadData(options?: LoadOptions): Promise<void> {
    if (!this.setup.notSetUp) await super.loadData(options);
  }

  /** The record of the dashboard, which may have come without its closing date, or with one that has changed since. */
  async readParent(): Promise<TarvoBean | undefined> {
    const { parentModel } = this.options;
    const fields = CLOSING_FIELDS.filter((name) => parentModel && name in parentModel.fields);
    const options = { fields, params: { skipOfflineRead: true } };
    if (parentModel && fields.length) await readParentRecord(parentModel, options);
    return parentModel;
  }

  /** The labels of what can be chosen are those of the forecasts: the fields stand in no module of their own. */
  override offerFilters(fields: ViewField[], values: Attributes): void {
    const named = fields.map(({ label, ...field }) => {
      return { ...field, label: label && app.lang.get(label, 'Forecasts') };
    });
    super.offerFilters(named, values);
  }

  /** The quarters and years to choose from, by their ids. */
  async fetchPeriods(): Promise<Record<string, string>> {
    return textsOf(await this.apiCall('read', app.api.buildURL('Forecasts', 'enum/selectedTimePeriod')));
  }

  /** The period that holds a day, or the present one. */
  async fetchPeriod(day = 'current'): Promise<{ id?: string }> {
    return textsOf(await this.apiCall('read', app.api.buildURL('TimePeriods', day)));
  }
}
