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

declare module '../../ui/component-registry' {
  interface ViewTypes {
    forecastchart: typeof ForecastChartDashlet;
  }
}

/** The closing date of a deal, as a day and in seconds. It decides which period the deal belongs to. */
const CLOSING_FIELDS = ['date_closed', 'date_closed_timestamp'];

/** The base class of forecast dashlets. If forecasts aren't set up, it shows a message and sends no requests. */
export class ForecastChartDashlet<Answer extends object = object> extends ChartDashletView<Answer> {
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

  /** Loads the dashboard's record, which may lack its closing date or have an outdated one. */
  async readParent(): Promise<TarvoBean | undefined> {
    const { parentModel } = this.options;
    const fields = CLOSING_FIELDS.filter((name) => parentModel && name in parentModel.fields);
    const options = { fields, params: { skipOfflineRead: true } };
    if (parentModel && fields.length) await readParentRecord(parentModel, options);
    return parentModel;
  }

  /** The filters use the labels of the forecast module, because their fields belong to no module. */
  override offerFilters(fields: ViewField[], values: Attributes): void {
    const named = fields.map(({ label, ...field }) => {
      return { ...field, label: label && app.lang.get(label, 'Forecasts') };
    });
    super.offerFilters(named, values);
  }

  /** Loads the quarters and years that the user can choose from, by id. */
  async fetchPeriods(): Promise<Record<string, string>> {
    return textsOf(await this.apiCall('read', app.api.buildURL('Forecasts', 'enum/selectedTimePeriod')));
  }

  /** Loads the period that contains a day, or the current one. */
  async fetchPeriod(day = 'current'): Promise<{ id?: string }> {
    return textsOf(await this.apiCall('read', app.api.buildURL('TimePeriods', day)));
  }
}
