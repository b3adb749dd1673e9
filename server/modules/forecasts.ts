/*
 * Holds the forecast settings and the definition of the Forecasts module that carries them. The
 * settings are exported on their own and also handed to the module's settings under "config", so
 * both places refer to one source. They must be declared before the module, because its object
 * literal reads them while the file loads.
 */
import type { ForecastsConfig } from '../../src/expressions/index.ts';
import { timePeriod } from '../metadata/dashlet-views.ts';
import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { partFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** The settings for forecasts: which deals to include, by stage and probability. */
export const forecastsConfig: ForecastsConfig & Record<string, unknown> = {
  is_setup: 1,
  buckets_dom: 'commit_stage_dom',
  show_worksheet_likely: 1,
  show_worksheet_best: 1,
  show_worksheet_worst: 1,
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

/**
 * Has a single view, for the pipeline, and no list, detail or edit view; much of the definition is
 * labels. In the settings it passes on, the three ranges meet without overlapping for whole
 * percentages: 49 belongs to exclude, 50 and 69 to upside, 70 to include. Whoever moves one bound
 * must move its neighbour too, or values fall into two ranges or none. The included commit stage,
 * "include", has to match a key of those ranges. Won and lost stages are lists, so further stages
 * can be added beside Closed Won and Closed Lost.
 */
export const forecasts: ModuleDefinition = {
  name: 'Forecasts',
  ...moduleNames.Forecasts,
  fields: partFields,
  views: { 'forecast-pipeline': { timeperiod: timePeriod } },
  subpanels: [],
  labels: {
    LBL_TIME_PERIOD: texts('Quarter', 'Quartal'),
    LBL_DATASET: texts('Amounts', 'Beträge'),
    LBL_GROUP_BY: texts('Grouped by', 'Gruppiert nach'),
    LBL_SALES_STAGE: texts('Stage', 'Phase'),
    LBL_OW_PROBABILITY: texts('Probability', 'Wahrscheinlichkeit'),
    LBL_AMOUNT: texts('Amount', 'Betrag'),
    LBL_PERCENT: texts('Share', 'Anteil'),
    LBL_CUMULATIVE_TOTAL: texts('Total so far', 'Summe bis hier'),
    LBL_QUOTA: texts('Quota', 'Vorgabe'),
    LBL_QUOTA_ADJUSTED: texts('Adjusted quota', 'Angepasste Vorgabe'),
    LBL_CLOSED: texts('Closed', 'Abgeschlossen'),
    LBL_LIKELY: texts('Likely', 'Wahrscheinlich'),
    LBL_BEST: texts('Best', 'Bestenfalls'),
    LBL_WORST: texts('Worst', 'Schlimmstenfalls'),
    LBL_FORECAST_DETAILS_DEFICIT: texts('Missing', 'Fehlt noch'),
    LBL_FORECAST_DETAILS_SURPLUS: texts('Above quota', 'Über der Vorgabe'),
    LBL_FORECAST_DETAILS_SHORT: texts('Short by', 'Es fehlen'),
    LBL_FORECAST_DETAILS_EXCEED: texts('Exceeds by', 'Übertroffen um'),
    LBL_FORECAST_DETAILS_MEETING_QUOTA: texts('Meets the quota', 'Trifft die Vorgabe'),
    LBL_FORECAST_DETAILS_NO_DATA: texts('No data', 'Keine Daten'),
    LBL_DASHLET_FORECAST_NOT_SETUP: texts(
      'Forecasts are not set up. Ask your administrator.',
      'Prognosen sind nicht eingerichtet. Bitte fragen Sie Ihre Administration.',
    ),
    LBL_DASHLET_FORECAST_NOT_SETUP_ADMIN: texts(
      'Forecasts are not set up.',
      'Prognosen sind nicht eingerichtet.',
    ),
    LBL_FORECASTS_MISSING_SALES_STAGE_VALUES: texts(
      'The sales stages that count as won and lost are not set.',
      'Welche Verkaufsphasen als gewonnen und verloren gelten, ist nicht festgelegt.',
    ),
    LBL_DASHLET_FORECAST_CONFIG_LINK_TEXT: texts('Set them up', 'Jetzt einrichten'),
  },
  settings: serviceSettings('green', 'qicon-forecasts-lg', { config: forecastsConfig }),
  tab: false,
};
