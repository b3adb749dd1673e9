import { getForecastNotSetUpMessage, isForecastConfigValid } from '../../app/utils/forecasts';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** The server's forecast settings, as an administrator entered them. */
export interface ForecastConfig {
  is_setup?: unknown;
  buckets_dom?: string;
  /** The stages of lost deals. */
  sales_stage_lost?: unknown;
  show_worksheet_likely?: unknown;
  show_worksheet_best?: unknown;
  show_worksheet_worst?: unknown;
}

export type ForecastCase = 'worst' | 'likely' | 'best';

export const CASES: readonly ForecastCase[] = ['worst', 'likely', 'best'];

export const getForecastConfig = (): ForecastConfig => app.metadata.getModule('Forecasts', 'config') ?? {};

export interface SetupNotice {
  /** The HTML that replaces the forecast if forecasts aren't set up. */
  notSetUp: string;
  /** The settings lack the stages for won and lost deals. */
  isInvalid: boolean;
}

export function getSetupNotice(): SetupNotice {
  const isAdmin = !('admin' in membersOf(app.user.getAcls().Forecasts));
  const isSetUp = Boolean(getForecastConfig().is_setup);
  return {
    notSetUp: isSetUp ? '' : getForecastNotSetUpMessage(isAdmin),
    isInvalid: !isForecastConfigValid(),
  };
}

/** Returns the cases that the server adds up, as far as the user may see their amounts. */
export function getShownCases(forecastModule: string): { name: ForecastCase; isReadable: boolean }[] {
  const config = getForecastConfig();
  return CASES.filter((name) => config[`show_worksheet_${name}`]).map((name) => ({
    name,
    isReadable: canReadCase(forecastModule, name),
  }));
}

/** Whether the user may see the amounts of a case. Those of closed deals are likely ones. */
export function canReadCase(forecastModule: string, name: ForecastCase): boolean {
  const likely = forecastModule === 'Opportunities' ? 'amount' : 'likely_case';
  const field = name === 'likely' ? likely : `${name}_case`;
  return app.acl.hasAccess('read', forecastModule, { field });
}
