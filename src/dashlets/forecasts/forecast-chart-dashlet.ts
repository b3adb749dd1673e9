import { getForecastModule } from '../../app/utils/forecasts';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import type { DashletViewOptions } from '../base/dashlet-view';
import { ChartDashletView } from '../charts/chart-dashlet-view';
import { getSetupNotice, type SetupNotice } from './forecast-setup';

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

  /** The quarters and years to choose from, by their ids. */
  fetchPeriods(): Promise<Record<string, string>> {
    return this.apiCall('read', app.api.buildURL('Forecasts', 'enum/selectedTimePeriod'));
  }

  /** The period that holds a day, or the present one. */
  fetchPeriod(day = 'current'): Promise<{ id?: string }> {
    return this.apiCall('read', app.api.buildURL('TimePeriods', day));
  }
}
