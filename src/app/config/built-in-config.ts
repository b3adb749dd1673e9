import { dashboards } from './dashboards';
import { localSecurity, loginSettings } from './login';
import { modules } from './modules';
import { offline } from './offline';
import type { PerModule } from './per-module';
import { ui } from './ui';
import { APP_BUILD, APP_VERSION } from './version';

const callerIdLimits: PerModule = { default: 10_000, modules: { Contacts: 10_000 } };

/** The settings that the app is built with. Their types are derived from this object; `as` only widens a type. */
export const builtInConfig = {
  appId: 'tarvo',
  /** Prefix of every stored key. The version text also shows it, unless it is "prod". */
  env: 'prod',
  clientID: 'korvel',
  /** Version of the server's REST interface, used until the server reports its own. */
  restVersion: '10',
  /** REST version by server version. The highest entry that the server reaches applies. */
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
  /** Where the sign-in tokens are kept. "cache" loses them when the page closes. */
  authStore: 'cache' as 'cache' | 'keychain',
  minServerVersion: '6.7.1',
  supportedServerFlavors: ['MIV', 'TAH', 'GOLB', 'RASK'],
  siteUrl: '',
  /** In seconds. */
  serverTimeout: 30,
  /** Records per page of a list. */
  maxQueryResult: 20,
  /** Keeps the metadata between starts. */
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
  /** Version and build of the app, version of the tools and level of the customization interface. */
  sdkVersion: `${APP_VERSION}.${APP_BUILD}-1.4.2-2`,
  buildTag: '',
  /** "auto" decides by the size of the screen. */
  deviceMode: { type: 'auto' as 'auto' | 'phone' | 'tablet', landscape: false, portrait: false },
  loginSettings,
  leadConversion: { enabled: true, minServerVersion: '7.9.1' },
  /** Seconds for which a response may be reused, whatever the server allows. */
  maxHttpCacheAge: 10,
  infiniteScrollEnabled: true,
  /** Records per response, by the kind of caller. */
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
  /** Where the user replies to and shares messages of the social feed. */
  socialNetworkUrl: 'https://twitter.com',
  analytics: { isPendoEnabled: true },
  /** Label file by language code: `{ fr_ca: 'fr_CA' }`. */
  transMap: null as Record<string, string> | null,
  /** Drops unused labels from the metadata. */
  stringCleanupEnabled: true,
  setupBuddyEnabled: true,
  calendar: { enabled: true },
  ui,
  files: {
    /**
     * Longest side, in pixels, of pictures that extensions scale without a factor. For the photos that users upload,
     * `src/app/utils/image-quality.ts` has the factors, and says which ones stay unchanged.
     */
    resizeImagesOnUpload: 600,
    imageResizeTimeout: 8000,
    jpegEncoderQuality: 80,
    /** In megabytes. */
    fileSizeLimit: 10,
    /** Fields that hold several files, by module. */
    knownMultiAttachments: {
      Notes: ['attachment_list'],
      Emails: ['attachments_collection'],
    } as Record<string, string[]>,
  },
  korvelMaps: {
    /** Maximum number of records on one map. */
    maxCollectionLength: 50,
    pinIconPath: 'img/map-pushpin.svg',
    defaultZoom: 14,
    maxSearchResults: 4,
    defaultMapRadius: 250,
    /** Address of the map tiles. The placeholder "{key}" stands for the server's map key. */
    tileUrl: 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
    /** Looks up addresses; a Photon server. It receives customers' addresses, so the default is empty. */
    geocoderUrl: '',
    /** Calculates routes; an OSRM server. Empty for the same reason. */
    routerUrl: '',
  },
  modules,
  deepLinking: {
    /**
     * Regular expressions for the servers that a link may set up. An empty list allows all on a phone, none in a
     * browser.
     */
    configUrlWhiteList: [] as string[],
  },
  localSecurity,
  /** Asks how much the user likes the app. */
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
    /** In seconds. */
    syncInterval: 300,
    dbLimits: callerIdLimits,
  },
  massUpdate: { fetchAllLimit: 1000, chunkSize: 20 },
  dashboards,
  /** Crash reports. Without an address (the service's DSN) the app sends none. */
  sentry: {
    enabled: true,
    url: '',
    maxBreadcrumbs: 30,
    enhancedErrorReporting: true,
    organizationSlug: '',
  },
  /** Deliberate errors, only for this user and only in test builds. */
  errorEmulation: { enabled: false, user: 'qa' },
  pushNotificationLocal: { enabled: true, isDebug: false },
  nativeSecureModeDefaultState: false,
  askCookieConsent: true,
  localProxyPort: '8091',
  localProxyCORSPrefix: '/CORS/',
  /** "store" is the released app. The others switch on testing aids. */
  scheme: 'store' as 'store' | 'e2e' | 'debug' | 'qa' | 'cypress',
};

export type BuiltInConfig = typeof builtInConfig;
