import { isEmpty } from 'lodash-es';
import { app } from '../../framework/app';
import { escapeHtml } from '../../framework/utils';
import { buildWebPageUrl } from '../../framework/utils/urls';
import { isModuleVisible } from './modules';

const MODULE = 'Forecasts';

/** Returns the module on whose records forecasts are based. */
export function getForecastModule(): string {
  const chosen = getConfig().forecast_by;
  if (typeof chosen === 'string' && chosen) return chosen;
  return isModuleVisible('RevenueLineItems') ? 'RevenueLineItems' : 'Opportunities';
}

/**
 * Returns whether forecasts are set up: there are stages for won and lost deals, and the list of stages includes them.
 */
export function isForecastConfigValid(): boolean {
  const { sales_stage_won: won, sales_stage_lost: lost } = getConfig();
  const stages = app.lang.getAppListStrings('sales_stage_dom');
  return [won, lost].every(
    (list) => !isEmpty(list) && toTexts(list).every((stage) => stage && Object.hasOwn(stages, stage)),
  );
}

/** Returns a message that forecasts aren't set up. Tells administrators where to do it. */
export function getForecastNotSetUpMessage(isAdmin: boolean): string {
  const key = isAdmin ? 'LBL_DASHLET_FORECAST_NOT_SETUP_ADMIN' : 'LBL_DASHLET_FORECAST_NOT_SETUP';
  const message = escapeHtml(app.lang.get(key, MODULE));
  if (!isAdmin) return message;
  const text = escapeHtml(app.lang.get('LBL_DASHLET_FORECAST_CONFIG_LINK_TEXT', MODULE));
  return `${message}  <a class="lnk-non-forecast" href="${escapeHtml(buildWebPageUrl('Forecasts/config'))}">${text}</a>`;
}

function getConfig(): Record<string, unknown> {
  return app.metadata.getModule(MODULE, 'config') ?? {};
}

function toTexts(list: unknown): string[] {
  return Object.values(list ?? {}).map(String);
}
