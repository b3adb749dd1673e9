import { icons } from './icons';

/** How screens look and behave. Times are in milliseconds. */
export const ui = {
  defaultFontSize: 'normal' as FontSizeName,
  /** Size of the root element in pixels: every other length follows from it. */
  fontSizes: { tiny: 10, small: 12, normal: 14, large: 16, larger: 18, huge: 20, extra_huge: 22 },
  configurableFontSize: true,
  /** A record without a picture shows its initials. */
  displayInitials: true,
  /** Modules have the icons that the server names. */
  useMetadataIcons: true,
  icons,
  /** An alert goes at this many screens after it appeared. */
  maxAlertsPerLayout: 2,
  alertAutoCloseDelay: 3000,
  /** After a longer pause the screens on show load their data again. */
  refreshOnResumeTimeout: 30_000,
  searchDelay: 600,
  /** Fields shown in a list below a record's name: one number for all modules, or numbers by module. */
  numberOfAdditionalListFields: { defaultValue: 1, modules: {} } as ListFieldsAmount,
  displayListFieldLabel: false,
  /** A list loads its data anew each time it is shown. */
  forceListReload: false,
  /** First screen of a user who hasn't chosen one. */
  defaultViewScheme: 'Search',
  showLogLevelSetting: false,
  showTutorial: true,
  /** Screens in the menu besides the modules that the server shows. */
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
