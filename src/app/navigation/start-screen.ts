import { app } from '../../framework/app';
import { readAddress } from './screen-address';
import { findScreenError } from './screen-checks';

const SETTING = 'default_view';

/** Returns the address of the start screen: the user's choice if it can be shown, otherwise the app's default. */
export function getStartScreen(): string {
  const choices = [getChosenScreen(), toRoute(app.config.ui.defaultViewScheme)];
  return choices.find((route) => route && canBeShown(route)) || app.router.DEFAULT_ROUTE;
}

function getChosenScreen(): string | undefined {
  const { settingsDefaultView, dashboards } = app.supportedFeatures;
  if (!settingsDefaultView) return undefined;
  if (dashboards) app.tarvo.dashboards.verifyDefaultView();
  const scheme = app.loginManager.getSetting(SETTING);
  const route = scheme && toRoute(scheme);
  if (scheme && !route) app.loginManager.removeSetting(SETTING);
  return route;
}

/**
 * Parses "Modules:Accounts", "Dashboards:d1:x1" or "Search". Returns an empty string if the server no longer has the
 * module.
 */
function toRoute(scheme: string): string {
  const [view = '', ...place] = scheme.split(':');
  if (view !== 'Modules') return [view, ...place].join('/');
  return place[0] && app.metadata.getModuleNames().includes(place[0]) ? place.join('/') : '';
}

function canBeShown(route: string): boolean {
  // An administrator can switch it off.
  if (route === 'Activities' && !app.supportedFeatures.activities) return false;
  const { stepDef, screenOptions } = readAddress(route);
  return Boolean(stepDef) && !findScreenError(screenOptions);
}
