/*
 * Answers questions about sales stages and commit stages from the dropdown list and the forecast
 * settings that the context supplies. The settings are untyped, so `toTexts` and `findRange` turn
 * their members into texts and numbers before use. Without settings, the `isForecastClosed`
 * functions fall back to built-in stages, whereas `demand` makes the others throw as soon as they
 * need them.
 */
import { membersOf } from '../../framework/utils/members.ts';
import type { FunctionTable } from '../function-call.ts';
import { ExpressionError, isTruthy, toBoolean, type Value } from '../values.ts';

/**
 * The server's forecast settings: `sales_stage_won`, `sales_stage_lost`, `commit_stages_included`, and the probability
 * range of each commit stage, in the set that `forecast_ranges` names.
 */
export interface ForecastsConfig {
  /** The module whose records the forecast adds up. */
  forecast_by?: string;
  [member: string]: unknown;
}

const WON = ['Closed Won'];
const LOST = ['Closed Lost'];

export const forecastFunctions: FunctionTable = {
  forecastSalesStages: {
    type: 'enum',
    takes: ['boolean', 'boolean'],
    compute: ([withWon, withLost], context) => {
      const stages = [...context.getAppListStrings('sales_stage_dom').keys()];
      // Settings are demanded just for stages to hide, so `forecastSalesStages(true, true)` works
      // without them. With `(true, false)`, the lost stages are left out.
      const hidden = [
        ...(isTruthy(withWon) ? [] : toTexts(demand(context.getForecastsConfig()).sales_stage_won)),
        ...(isTruthy(withLost) ? [] : toTexts(demand(context.getForecastsConfig()).sales_stage_lost)),
      ];
      return stages.filter((stage) => !hidden.includes(stage));
    },
  },
  forecastIncludedCommitStages: {
    type: 'enum',
    count: 0,
    compute: (_none, context) => toTexts(demand(context.getForecastsConfig()).commit_stages_included),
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
      // The defaults replace the settings as a whole here. The next two functions also use a
      // default if just their own member is absent.
      const config = context.getForecastsConfig() ?? { sales_stage_won: WON, sales_stage_lost: LOST };
      return isOneOf([...toTexts(config.sales_stage_won), ...toTexts(config.sales_stage_lost)], stage);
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

function demand(config: Record<string, unknown> | undefined): Record<string, unknown> {
  if (config) return config;
  throw new ExpressionError('The server has no settings for forecasts');
}

function isOneOf(stages: unknown, stage: Value): 'true' | 'false' {
  return toBoolean(toTexts(stages).some((candidate) => candidate === stage));
}

function toTexts(list: unknown): string[] {
  return Object.values(membersOf(list)).map(String);
}

function findRange(config: Record<string, unknown>, probability: number): string | undefined {
  // A setting of 0 or '0' turns the ranges off, and `forecastCommitStage` then yields an empty
  // text.
  if (Number(config.forecast_setup) === 0) return undefined;
  const ranges = Object.entries(membersOf(config[`${config.forecast_ranges}_ranges`]));
  // The first match wins if ranges overlap. The empty list makes `name` undefined if none matches.
  const [name] =
    ranges.find(([, range]) => {
      const { min, max } = membersOf(range);
      // Both bounds count: 70 matches a range from 70 to 100. A bound that isn't a number makes
      // the comparison false.
      return Number(min) <= probability && probability <= Number(max);
    }) ?? [];
  return name;
}
