import type { ForecastsConfig } from '../../src/expressions/index.ts';
import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';

/** Which deals are counted on, by their stage and their probability. */
export const forecastsConfig: ForecastsConfig = {
  forecast_setup: 1,
  forecast_by: 'RevenueLineItems',
  forecast_ranges: 'show_custom_buckets',
  show_custom_buckets_ranges: {
    include: { min: 70, max: 100 },
    upside: { min: 50, max: 69 },
    exclude: { min: 0, max: 49 },
  },
  commit_stages_included: ['include'],
  sales_stage_won: ['Closed Won'],
  sales_stage_lost: ['Closed Lost'],
};

export const forecasts: ModuleDefinition = {
  name: 'Forecasts',
  ...moduleNames.Forecasts,
  fields: recordFields,
  views: {},
  subpanels: [],
  settings: serviceSettings('green', 'qicon-forecasts-lg', { config: forecastsConfig }),
  tab: false,
};
