import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';

/** The parts of the stored start screen. "Dashboards:<id>:<dashlet>" has one of each. */
const PARTS = ['default_view', 'default_module', 'default_dashboard', 'default_dashlet'] as const;

type Part = (typeof PARTS)[number];

export type StartScreen = Partial<Record<Part, string>>;

/** Represents all dashlets of a dashboard. It isn't stored. */
const ALL_DASHLETS = '-1';

const LABELS: Record<Part, string> = {
  default_view: 'LBL_MOBILE_DEFAULT_VIEW',
  default_module: 'LBL_MOBILE_DEFAULT_MODULE',
  default_dashboard: 'LBL_MOBILE_DEFAULT_DASHBOARD',
  default_dashlet: 'LBL_MOBILE_DEFAULT_DASHLET',
};

/** Names by id, in the order of the list. An object would put numeric ids first. */
type Options = Map<string, string>;

/** The options for a part, based on the parts before it. Undefined when the part doesn't apply. */
function getOptions(part: Part, chosen: StartScreen): Options | undefined {
  switch (part) {
    case 'default_view':
      return getScreens();
    case 'default_module':
      return chosen.default_view === 'Modules' ? getModules() : undefined;
    case 'default_dashboard':
      return chosen.default_view === 'Dashboards' ? getHomeDashboards() : undefined;
    case 'default_dashlet':
      return chosen.default_view === 'Dashboards' ? getDashlets(chosen.default_dashboard) : undefined;
  }
}

function getScreens(): Options {
  const { calendar, dashboards, activities } = app.supportedFeatures;
  const hasCalendar = calendar && app.componentRegistry.hasOwnView({ baseType: 'list', module: 'Calendar' });
  const screens = {
    Modules: 'LBL_MOBILE_SPECIFIC_MODULE',
    ...(hasCalendar && { Calendar: 'LBL_MOBILE_CALENDAR' }),
    ...(dashboards && { Search: 'LBL_MOBILE_GLOBAL_SEARCH' }),
    ...(dashboards && getHomeDashboards().size && { Dashboards: 'LBL_MOBILE_SPECIFIC_DASHBOARD' }),
    ...(activities && { Activities: 'LBL_ACTIVITY_STREAM' }),
  };
  return new Map(Object.entries(screens));
}

function getModules(): Options {
  const names = app.metadata.getModuleNames({ filter: ['visible', 'display_tab'], access: 'list' });
  return new Map(names.map((name) => [name, app.lang.getModuleName(name, { plural: true })]));
}

function getHomeDashboards(): Options {
  const dashboards = app.tarvo.dashboards.getDashboards({ type: 'home' });
  return new Map(dashboards.map((each) => [String(each.id), app.lang.get(String(each.get('name')), 'Home')]));
}

function getDashlets(dashboardId = ''): Options {
  const { dashboards } = app.tarvo;
  const dashlets = dashboards.getDashboardDashlets(dashboardId);
  return new Map([
    [ALL_DASHLETS, 'LBL_ALL_DASHLETS'],
    ...dashlets.map(({ id, view }) => [id, dashboards.getDashletTitle(view)] as const),
  ]);
}

/** Completes a choice: removes parts that don't fit, and fills missing parts with their first option. */
export function completeStartScreen(chosen: StartScreen): StartScreen {
  const complete: StartScreen = {};
  for (const part of PARTS) {
    const options = getOptions(part, complete);
    const value = chosen[part];
    if (options) complete[part] = value && options.has(value) ? value : [...options.keys()][0];
  }
  return complete;
}

/** Reads a stored start screen. Returns the app's default when the stored one no longer exists. */
export function parseStartScreen(stored = app.config.ui.defaultViewScheme): StartScreen {
  const parts = stored.split(':');
  const read: StartScreen = {};
  for (const part of PARTS) {
    const options = getOptions(part, read);
    const value = options && parts.shift();
    if (!options || value === undefined) continue;
    if (!options.has(value)) {
      const { defaultViewScheme } = app.config.ui;
      return stored === defaultViewScheme ? {} : parseStartScreen(defaultViewScheme);
    }
    read[part] = value;
  }
  return completeStartScreen(read);
}

/** The text to store: the selected parts in order. */
export function composeStartScreen(chosen: StartScreen): string {
  const values = PARTS.map((part) => chosen[part]);
  return values.filter((value) => value && value !== ALL_DASHLETS).join(':');
}

/** Returns a field for every part that currently applies. */
export function getStartScreenFields(chosen: StartScreen): ViewField[] {
  return PARTS.flatMap((name) => {
    const options = getOptions(name, chosen);
    if (!options) return [];
    const sort_alpha = name === 'default_view';
    return [{ name, type: 'enum', label: LABELS[name], options: [...options], sort_alpha }];
  });
}

export const isStartScreenPart = (name: string): boolean => PARTS.some((part) => part === name);
