import { isErrorEmulationEnabled } from '../../app/utils/connection';
import { getDesktopUrl } from '../../app/version-info';
import { app } from '../../framework/app';
import type { Place, ViewName } from '../component-registry';

/** An entry of the main menu that opens one of the app's own screens, or leaves the app. */
export interface MenuEntry {
  link: string;
  label: string;
  /** Path of the icon in the configuration. */
  icon: string;
  id?: string;
  /** Shows the state of the records on the device. */
  hasOfflineStatus?: boolean;
}

/** A menu entry with its label key. */
interface Row extends MenuEntry {
  /** The view that the screen needs. */
  view: Place<ViewName>;
  isSupported?(): unknown;
}

const topRows: Row[] = [
  {
    link: '#Calendar',
    id: 'calendar-link',
    icon: 'menu.calendar',
    label: 'LBL_MOBILE_CALENDAR',
    view: { baseType: 'list', module: 'Calendar' },
    isSupported: () => app.supportedFeatures.calendar,
  },
  {
    link: '#Search',
    id: 'globalSearch-link',
    icon: 'menu.search',
    label: 'LBL_MOBILE_GLOBAL_SEARCH',
    view: { baseType: 'list', module: 'Search' },
  },
  {
    link: '#Activities',
    id: 'activities-link',
    icon: 'menu.activities',
    label: 'LBL_ACTIVITY_STREAM',
    view: { baseType: 'list', module: 'Activities' },
    isSupported: () => app.supportedFeatures.activities,
  },
  {
    link: '#DocumentMerges',
    id: 'activities-docmerges',
    icon: 'menu.doc-merges',
    label: 'LBL_MODULE_NAME',
    view: { baseType: 'list', module: 'DocumentMerges' },
    isSupported: () => app.supportedFeatures.docMerges,
  },
];

const appRows: Row[] = [
  { link: '#Settings', icon: 'menu.settings', label: 'LNK_SETTINGS', view: { baseType: 'settings' } },
  {
    link: '#NotificationSettings',
    icon: 'menu.push-notifications-settings',
    label: 'LNK_NOTIFICATIONS_SETTINGS',
    view: { baseType: 'notification-settings' },
    isSupported: () => app.pushNotifications.getSupportedNotificationsTypes().length,
  },
  {
    link: '#CallerIdSettings',
    icon: 'menu.caller-id',
    label: 'LBL_CALLER_ID',
    view: { baseType: 'callerid-settings' },
    isSupported: () => app.supportedFeatures.callerId,
  },
  {
    link: '#Offline',
    icon: 'menu.offline-settings',
    label: 'LBL_OFFLINE_MENU_SETTINGS',
    view: { baseType: 'offline' },
    hasOfflineStatus: true,
    isSupported: () => app.offlineEnabled,
  },
  {
    link: '#ErrorEmulation',
    icon: 'menu.errorEmulation',
    label: 'Error Emulation',
    view: { baseType: 'errorEmulation' },
    isSupported: isErrorEmulationEnabled,
  },
  { link: '#About', icon: 'menu.about', label: 'LNK_ABOUT', view: { baseType: 'about' } },
];

/** The home dashboards, and the screens that don't belong to a single module. */
export function getTopEntries(): MenuEntry[] {
  return [...getDashboardEntries(), ...topRows.filter(isShown).map(toEntry)];
}

/** The entries for the app itself, and the links out of it. */
export function getAppEntries(): MenuEntry[] {
  const fullSite = app.lang.get('LBL_MOBILE_FULL_SITE');
  return [
    ...appRows.filter(isShown).map(toEntry),
    { link: getDesktopUrl(), id: 'desktop', icon: 'menu.desktop', label: fullSite },
    { link: '#logout', icon: 'menu.logout', label: app.lang.get('LBL_MOBILE_LOG_OUT') },
  ];
}

function isShown({ view, isSupported }: Row): boolean {
  const { componentRegistry } = app;
  // Every module has the default list. These entries need a list of the module's own.
  const isThere = view.module ? componentRegistry.hasOwnView(view) : componentRegistry.hasView(view);
  const isOpen = !view.module || app.acl.hasAccess('list', view.module);
  return isThere && isOpen && Boolean(!isSupported || isSupported());
}

function toEntry({ view, isSupported, ...entry }: Row): MenuEntry {
  return { ...entry, label: app.lang.get(entry.label, view.module) };
}

function getDashboardEntries(): MenuEntry[] {
  const { dashboards } = app.tarvo;
  if (!app.supportedFeatures.dashboards) return [];
  const home = dashboards.getDashboards({ type: 'home' });
  const filled = home.filter(({ id }) => dashboards.getDashboardDashlets(id).length);
  return filled.map((dashboard) => {
    const name = String(dashboard.get('name'));
    return {
      link: `#Dashboards/${dashboard.id}`,
      id: `dashboard-${dashboard.id}`,
      icon: dashboard.get('default_dashboard') ? 'menu.dashboardDefault' : 'menu.dashboard',
      label: app.lang.getAppString(name) ?? app.lang.get(name, 'Home'),
    };
  });
}
