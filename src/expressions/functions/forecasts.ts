import type { FunctionTable } from '../function-call.ts';
import { ExpressionError, isTruthy, toBoolean, type Value } from '../values.ts';

/** What the server's forecasts are set up with. `forecast_ranges` names the set of ranges in use. */
export interface ForecastsConfig {
  sales_stage_won?: string[];
  sales_stage_lost?: string[];
  commit_stages_included?: string[];
  forecast_setup?: number;
  forecast_ranges?: string;
  /** The module whose records are added up. */
  forecast_by?: string;
  [ranges: `${string}_ranges`]: Record<string, { min: number; max: number }> | string | undefined;
}

const WON = ['Closed Won'];
const LOST = ['Closed Lost'];

export const forecastFunctions: FunctionTable = {
  forecastSalesStages: {
    type: 'enum',
    takes: ['boolean', 'boolean'],
    compute: ([withWon, withLost], context) => {
      const stages = Object.keys(context.getAppListStrings('sales_stage_dom'));
      const hidden = [
        ...(isTruthy(withWon) ? [] : (demand(context.getForecastsConfig()).sales_stage_won ?? [])),
        ...(isTruthy(withLost) ? [] : (demand(context.getForecastsConfig()).sales_stage_lost ?? [])),
      ];
      return stages.filter((stage) => !hidden.includes(stage));
    },
  },
  forecastIncludedCommitStages: {
    type: 'enum',
    count: 0,
    compute: (_none, context) => demand(context.getForecastsConfig()).commit_stages_included,
  },
  forecastCommitStage: {
    type: 'enum',
    takes: ['number'],
    compute: ([probability], context) =>
      findRange(demand(context.getForecastsConfig()), Number(probability)) ?? '',
  },
  isForecastClosed: {
    type: 'boolean',
    takes: ['string'],
    compute: ([stage], context) => {
      const config = context.getForecastsConfig() ?? { sales_stage_won: WON, sales_stage_lost: LOST };
      const { sales_stage_won = [], sales_stage_lost = [] } = config;
      return isOneOf([...sales_stage_won, ...sales_stage_lost], stage);
    },
  },
  isForecastClosedWon: {
    type: 'boolean',
    takes: ['string'],
    compute: ([stage], context) => isOneOf(context.getForecastsConfig()?.sales_stage_won ?? WON, stage),
  },
  isForecastClosedLost: {
    type: 'boolean',
    takes: ['string'],
    compute: ([stage], context) => isOneOf(context.getForecastsConfig()?.sales_stage_lost ?? LOST, stage),
  },
};

function demand(config: ForecastsConfig | undefined): ForecastsConfig {
  if (config) return config;
  throw new ExpressionError('The server has no settings for forecasts');
}

function isOneOf(stages: string[], stage: Value): 'true' | 'false' {
  return toBoolean(stages.some((candidate) => candidate === stage));
}

function findRange(config: ForecastsConfig, probability: number): string | undefined {
  const ranges = config.forecast_setup === 0 ? undefined : config[`${config.forecast_ranges}_ranges`];
  if (typeof ranges !== 'object') return undefined;
  return Object.keys(ranges).find((name) => {
    const { min = 0, max = 0 } = ranges[name] ?? {};
    return min <= probability && probability <= max;
  });
}
