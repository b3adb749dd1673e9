/*
 * Turns sales records into a flat list of points, one for each record, with the date as x and the
 * converted amount as y.
 */
import type { ChartData } from '../base/chart-data';

/** Short names for stages whose names are too long for an axis. */
const SHORT_STAGES: Record<string, string> = {
  'Negotiation/Review': 'Negotiat./Review',
  'Perception Analysis': 'Percept. Analysis',
  'Proposal/Price Quote': 'Proposal/Quote',
  'Id. Decision Makers': 'Id. Deciders',
};

/**
 * Cuts off decimals instead of rounding: "1500.75" gives 1500. A missing value gives NaN.
 */
const toWhole = (value: unknown) => Number.parseInt(String(value), 10);

/** Converts opportunities to the points of a bubble chart. */
export function toBubbles(records: readonly Record<string, unknown>[]): ChartData<unknown> {
  const data = records.map((record) => {
    const { id, date_closed, likely_case, base_rate, sales_stage, probability } = record;
    const { account_name, assigned_user_name } = record;
    // A rate that is zero, missing or no number counts as 1. An amount of "900.5" at a rate of
    // "0.9" gives 900 / 0.9, so y is 1000, while base_amount stays 900.
    return {
      id,
      x: date_closed,
      y: Math.round(toWhole(likely_case) / (Number(base_rate) || 1)),
      shape: 'circle',
      account_name,
      assigned_user_name,
      sales_stage,
      sales_stage_short: SHORT_STAGES[String(sales_stage)] ?? sales_stage,
      probability: toWhole(probability),
      base_amount: toWhole(likely_case),
      currency_symbol: '$',
    };
  });
  const properties = { title: 'Bubble Chart Data', yDataType: 'string', xDataType: 'datetime' } as const;
  return { properties: { ...properties, colorLength: records.length }, data };
}
