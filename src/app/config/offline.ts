import type { PerModule } from './per-module';

export type StorageAdapter = 'native' | 'webSql';

/** What forms offer and fill in. */
const REFERENCE_MODULES = [
  'Users',
  'Teams',
  'ProductCategories',
  'ProductTypes',
  'ProductTemplates',
  'Manufacturers',
  'TaxRates',
];

const initialPages: PerModule = { default: 1, modules: { ProductTypes: 2 } };

const completePages: PerModule = {
  default: 3,
  modules: { ProductTemplates: 9, Teams: 9, Accounts: 9, Contacts: 9, Employees: 9 },
};

const recordLimits: PerModule = {
  default: 1000,
  modules: { ProductTemplates: 3000, Teams: 3000, Accounts: 3000, Contacts: 3000, Employees: 3000 },
};

/** Records on the device: what is kept, how it is fetched and when it is brought up to date. */
export const offline = {
  enabled: true,
  /** For extensions: what kind of storage there is, and its size in megabytes to begin with. */
  storageProvider: 'sql',
  storageSize: 5,
  /** "native" is the phone's own database, "webSql" that of a browser. */
  storageAdapter: 'native' as StorageAdapter,
  dbEncryptionEnabled: true,
  minServerVersion: '7.1.5RC1',
  /** Modules that are never kept on the device. */
  exclude: [
    'About',
    'Settings',
    'Search',
    'Login',
    'Offline',
    'Error',
    'ErrorEmulation',
    'Recents',
    'Forecasts',
    'BubbleChart',
    'Dashboards',
    'Activities',
    'Filters',
    'Comments',
    'Home',
    'SetupBuddy',
    'TxLog',
    'PdfManager',
    'Geocode',
    'zulo_Inbox',
    'zulo_Project',
    'zulo_Business_Rules',
    'zulo_Emails_Templates',
    'KBContents',
    'NotificationSettings',
    'Calendar',
    'UserSignatures',
    'EmailTemplates',
    'OutboundEmail',
    'DocumentMerges',
    'DocumentTemplates',
    'DocuSignEnvelopes',
  ],
  /** Lists that exist on the device alone. */
  customOfflineModules: ['TxLog', 'Recents'],
  /** Fetched as a whole; changes on the server aren't pulled one by one. */
  staticModules: REFERENCE_MODULES,
  bulkLoad: {
    enabled: true,
    /** Milliseconds between two pages. */
    requestDelay: 500,
    setupOnStartEnabled: true,
    initial: { pageSize: 100, numPages: initialPages, modules: [...REFERENCE_MODULES, 'Tags'] },
    complete: { pageSize: 300, numPages: completePages },
  },
  /** Times in seconds. The executor with the lowest priority number runs first. */
  syncManager: {
    enabled: true,
    syncTimeout: 10,
    executors: {
      wins: {
        enabled: true,
        interval: 180,
        priority: 1,
        preSyncMaxRecords: 120,
        syncPageSize: 20,
        /** For extensions: the app reads the whole of a window at once. */
        preSyncPageSize: 20,
      },
      txLog: { enabled: true, interval: 20, priority: 0 },
    },
  },
  /** Records per module when a search covers several modules. */
  maxMixedCollectionQueryResult: 30,
  /** Milliseconds between two looks at the connection and the waiting changes. */
  monitorTimeout: 5000,
  /** Days until a record that nobody opened can go, and the share that stays in any case. */
  cleanUp: { defaultPurgeInterval: 90, recordsToKeepPercentage: 90 },
  /** Records kept per module. */
  dbLimits: recordLimits,
  debug: {
    /** Treats the server's switch for offline mode as on. */
    ignoreEnabled: false,
    render: false,
    /** Builds the database anew at every start. */
    forceMigrate: false,
    online: true,
    syncManagerEnabled: true,
    monitorStatus: true,
    /** Behaves as if the device were full. */
    outOfSpace: false,
    performanceTracing: {
      enabled: false,
      defaultReporter: 'console',
      zipkinServerUrl: '',
    },
  },
};
