import { dashboards } from './dashboards';
import { localSecurity, loginSettings } from './login';
import { modules } from './modules';
import { offline } from './offline';
import type { PerModule } from './per-module';
import { ui } from './ui';
import { APP_BUILD, APP_VERSION } from './version';

const callerIdLimits: PerModule = { default: 10_000, modules: { Contacts: 10_000 } };

/** The settings that the app is built with. Their types follow from here; `as` only widens one. */
export const builtInConfig = {
  appId: 'tarvo',
  /** In front of every stored key; anything but "prod" also shows in the version text. */
  env: 'prod',
  clientID: 'korvel',
  /** Version of the server's interface until the server has told its own version. */
  restVersion: '10',
  /** Version of the interface by server version: the highest one that the server reaches counts. */
  serverRestVersion: {
    '7.9': '10',
    '7.10': '11',
    '8.0': '11_1',
    '10.0': '11_8',
    '11.2': '11_13',
    '11.3': '11_14',
    '12.0': '11_16',
    '12.1': '11_17',
    '12.2': '11_18',
    '12.3': '11_19',
    '13.0': '11_20',
    '13.1': '11_21',
  } as Record<string, string>,
  platform: 'mobile',
  debugKorvelApi: false,
  logger: {
    logLevel: 'prod',
    shouldLogDomEvents: true,
    shouldLogCmpEvents: true,
    shouldLogPlugins: true,
  },
  /** Where the sign-in tokens are kept: "cache" forgets them with the page. */
  authStore: 'cache' as 'cache' | 'keychain',
  minServerVersion: '6.7.1',
  supportedServerFlavors: ['MIV', 'TAH', 'GOLB', 'RASK'],
  siteUrl: '',
  /** Seconds. */
  serverTimeout: 30,
  /** Records on a page of a list. */
  maxQueryResult: 20,
  /** Keeps the metadata from one start to the next. */
  cacheMeta: true,
  metadataTypes: [
    'server_info',
    'labels',
    'ordered_labels',
    'modules',
    'relationships',
    'currencies',
    '_override_values',
    'config',
    'modules_info',
    'views',
    'filters',
    'editable_dropdown_filters',
  ],
  syncConfig: false,
  korvelLogic: { enabled: true, minServerVersion: '7.2' },
  appName: 'tarvo',
  keychainService: 'KorvelCRM',
  productName: 'KorvelCRM',
  brandName: 'KorvelCRM',
  appVersion: APP_VERSION,
  appBuild: APP_BUILD,
  /** The app's version and build, the version of the tools and the level of the customisation interface. */
  sdkVersion: `${APP_VERSION}.${APP_BUILD}-1.4.2-2`,
  buildTag: '',
  /** "auto" decides by the size of the screen. */
  deviceMode: { type: 'auto' as 'auto' | 'phone' | 'tablet', landscape: false, portrait: false },
  loginSettings,
  leadConversion: { enabled: true, minServerVersion: '7.9.1' },
  /** Seconds that an answer may be used again, whatever the server allows. */
  maxHttpCacheAge: 10,
  infiniteScrollEnabled: true,
  /** Records in one answer, by who asks. */
  fetchLimit: {
    activities: 10,
    bulkQueryRelatedRecords: 10,
    maxPageSize: 60,
    maxInfinitePageSize: 1000,
    recents: 20,
    filters: 100,
    reportDashlet: 20,
  },
  about: {
    privacy: 'https://korvelcrm.example/privacy',
    tos: 'https://korvelcrm.example/terms',
    support: 'https://korvelcrm.example/support',
    releaseNotes: 'https://korvelcrm.example/release-notes',
    userGuide: 'https://korvelcrm.example/user-guide',
    supportEmail: 'support@korvelcrm.example',
    /** "concealed" shows the address after three swipes to the right on the support entry. */
    supportEmailVisible: 'concealed' as 'concealed' | 'visible',
    displayTrademarks: false,
    showSdkVersion: false,
    showAttribution: false,
    copyrightText: '© {{current}} KorvelCRM',
    trademarkText: 'KorvelCRM is a trademark of its owner.',
    trademark2Text: 'Other names may be trademarks of their owners.',
  },
  /** Where the messages of the social feed are answered and shared. */
  socialNetworkUrl: 'https://twitter.com',
  analytics: { isPendoEnabled: true },
  /** Label file by language code: `{ fr_ca: 'fr_CA' }`. */
  transMap: null as Record<string, string> | null,
  /** Drops labels that nothing uses from the metadata. */
  stringCleanupEnabled: true,
  setupBuddyEnabled: true,
  calendar: { enabled: true },
  ui,
  files: {
    /** Longest side of an uploaded picture in pixels. */
    resizeImagesOnUpload: 600,
    imageResizeTimeout: 8000,
    jpegEncoderQuality: 80,
    /** Megabytes. */
    fileSizeLimit: 10,
    /** Fields that hold several files, by module. */
    knownMultiAttachments: {
      Notes: ['attachment_list'],
      Emails: ['attachments_collection'],
    } as Record<string, string[]>,
  },
  korvelMaps: {
    /** Most records on one map. */
    maxCollectionLength: 50,
    pinIconPath: 'img/map-pushpin.svg',
    defaultZoom: 14,
    maxSearchResults: 4,
    defaultMapRadius: 250,
    /** The pictures that maps consist of. "{key}" in an address of these stands for the server's key for maps. */
    tileUrl: 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
    /** Finds addresses, as a Photon server does. Gets those of customers, so there is none until one is chosen. */
    geocoderUrl: '',
    /** Finds ways, as an OSRM server does; the same holds for it. */
    routerUrl: '',
  },
  modules,
  deepLinking: {
    /** Regular expressions for the servers that a link may set up; none allows all on a phone, and none in a browser. */
    configUrlWhiteList: [] as string[],
  },
  localSecurity,
  /** The question how much the user likes the app. */
  nps: {
    enabled: true,
    minRatingForStore: 5,
    autoCloseTimeout: 1500,
    sessionLength: 60,
    attemptCriteria: [
      { days: 7, sessions: 5 },
      { days: 30, sessions: 10 },
      { days: 90, sessions: 15 },
    ],
  },
  teamBasedAcl: { enabled: true, minServerVersion: '7.8.0.0RC1', unsupportedModules: [] as string[] },
  offline,
  callerId: {
    isWebPartEnabled: true,
    modules: ['Contacts', 'Leads'],
    pageSize: 100,
    syncEnabled: true,
    /** Seconds. */
    syncInterval: 300,
    dbLimits: callerIdLimits,
  },
  massUpdate: { fetchAllLimit: 1000, chunkSize: 20 },
  dashboards,
  /** Crash reports. Without an address (the service's DSN) none are sent. */
  sentry: {
    enabled: true,
    url: '',
    maxBreadcrumbs: 30,
    enhancedErrorReporting: true,
    organizationSlug: '',
  },
  /** Faults on purpose, for this one user and in test builds only. */
  errorEmulation: { enabled: false, user: 'qa' },
  pushNotificationLocal: { enabled: true, isDebug: false },
  nativeSecureModeDefaultState: false,
  askCookieConsent: true,
  localProxyPort: '8091',
  localProxyCORSPrefix: '/CORS/',
  /** "store" is what users get, the others switch on aids for testing. */
  scheme: 'store' as 'store' | 'e2e' | 'debug' | 'qa' | 'cypress',
};

export type BuiltInConfig = typeof builtInConfig;
