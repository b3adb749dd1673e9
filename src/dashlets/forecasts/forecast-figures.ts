import { app } from '../../framework/app';
import { writeUserPercent } from '../charts/chart-locality';
import type { ForecastCase } from './forecast-setup';

/** The progress of a forecast in the server's response, for a sales rep or a manager. */
export interface Progress {
  amount?: unknown;
  won_amount?: unknown;
  closed_amount?: unknown;
  quota_amount?: unknown;
  target_quota_amount?: unknown;
  likely_case?: unknown;
  likely_adjusted?: unknown;
  best_case?: unknown;
  best_adjusted?: unknown;
  worst_case?: unknown;
  worst_adjusted?: unknown;
}

/** The expected amount of each case, with the quota and the closed amount. */
export interface Figures extends Record<ForecastCase, number> {
  quota: number;
  closed: number;
}

/** The comparison of a case with the quota. */
export interface Comparison {
  /** The label key of the comparison. Not set if there is neither an amount nor a quota. */
  label?: string;
  /** The amount by which the quota is missed or exceeded. */
  difference: number;
  /** The same difference as a percentage. */
  percent?: string;
  state?: 'met' | 'above' | 'below';
}

const toAmount = (value: unknown) => Number(value) || 0;

/** Returns the amount to which a manager adjusted another one. Servers send 0 if nobody has adjusted it. */
const preferAdjusted = (adjusted: unknown, original: unknown) => toAmount(adjusted) || toAmount(original);

/** Prefers the amounts that a manager adjusted to the original ones. */
export function readFigures(progress: Progress, isManager: boolean): Figures {
  const { amount, likely_case, likely_adjusted, best_case, best_adjusted, worst_case, worst_adjusted } =
    progress;
  const quota = toAmount(progress.quota_amount);
  return isManager
    ? {
        likely: preferAdjusted(likely_adjusted, likely_case),
        best: preferAdjusted(best_adjusted, best_case),
        worst: preferAdjusted(worst_adjusted, worst_case),
        quota,
        closed: toAmount(progress.closed_amount),
      }
    : {
        likely: toAmount(amount),
        best: toAmount(best_case),
        worst: toAmount(worst_case),
        quota,
        closed: toAmount(progress.won_amount),
      };
}

/** Compares the expected total of a case with the quota. */
export function compareCase(name: ForecastCase, { quota, closed, ...cases }: Figures): Comparison {
  const sum = Number(app.math.add(cases[name], closed));
  const difference = Math.abs(Number(app.math.sub(sum, quota)));
  if (sum === quota) {
    return sum === 0
      ? { difference }
      : { difference, label: 'LBL_FORECAST_DETAILS_MEETING_QUOTA', state: 'met' };
  }
  const isAbove = sum > quota;
  return {
    difference,
    label: isAbove ? 'LBL_FORECAST_DETAILS_EXCEED' : 'LBL_FORECAST_DETAILS_SHORT',
    percent: writePercent(difference, quota),
    state: isAbove ? 'above' : 'below',
  };
}

function writePercent(value: number, base: number): string {
  if (value <= 0 || base <= 0) return '0%';
  const percent = (value / base) * 100;
  return writeUserPercent(percent > 1 ? Math.round(percent) : Math.round(percent * 100) / 100);
}
