import { icons } from './icons';

/** How screens look and behave. Times are in milliseconds. */
export const ui = {
  defaultFontSize: 'normal' as FontSizeName,
  /** Font size of the root element in pixels. All other lengths are relative to it. */
  fontSizes: { tiny: 10, small: 12, normal: 14, large: 16, larger: 18, huge: 20, extra_huge: 22 },
  configurableFontSize: true,
  /** Shows initials for records without a picture. */
  displayInitials: true,
  /** Uses the module icons that the server names. */
  useMetadataIcons: true,
  icons,
  /** An alert closes after this many screen changes. */
  maxAlertsPerLayout: 2,
  alertAutoCloseDelay: 3000,
  /** After a longer pause, the visible screens reload their data. */
  refreshOnResumeTimeout: 30_000,
  searchDelay: 600,
  /** How many fields a list shows below a record's name: one number for all modules, or a number per module. */
  numberOfAdditionalListFields: { defaultValue: 1, modules: {} } as ListFieldsAmount,
  displayListFieldLabel: false,
  /** Reloads a list each time it is shown. */
  forceListReload: false,
  /** First screen for users who haven't chosen one. */
  defaultViewScheme: 'Search',
  showLogLevelSetting: false,
  showTutorial: true,
  /** Screens that are always in the menu, besides the modules from the server. */
  constantlyVisibleViews: ['offlineSettings', 'offlineStats', 'TxLog', 'Activities', 'Teams', 'Users'],
  commentLogMaxEntryLength: 150,
  /** Length of the vibration by gesture, on Android. */
  vibrateOn: { longTap: 50 } as Record<string, number>,
  /** First server version with the newer icons. */
  minKorvelIconsServerVersion: 12.3,
  statusBarBackgroundColor: '#ffffff',
  statusBarBackgroundColorDark: '#2b2d2e',
};

type ListFieldsAmount = number | { defaultValue: number; modules?: Record<string, number> };

export type FontSizeName = 'tiny' | 'small' | 'normal' | 'large' | 'larger' | 'huge' | 'extra_huge';
