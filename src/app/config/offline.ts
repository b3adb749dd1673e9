import type { PerModule } from './per-module';

export type StorageAdapter = 'native' | 'webSql';

/** Other records only show the names of these. */
const NAMED_MODULES = ['Users', 'Teams', 'ProductCategories', 'ProductTypes', 'Manufacturers'];

const initialPages: PerModule = { default: 1, modules: { ProductTypes: 2 } };

const completePages: PerModule = {
  default: 3,
  modules: { ProductTemplates: 9, Teams: 9, Accounts: 9, Contacts: 9, Employees: 9 },
};

const recordLimits: PerModule = {
  default: 1000,
  modules: { ProductTemplates: 3000, Teams: 3000, Accounts: 3000, Contacts: 3000, Employees: 3000 },
};

/** Records on the device: what is kept, how it is downloaded and when it is updated. */
export const offline = {
  enabled: true,
  /** For extensions: the kind of storage, and its initial size in megabytes. */
  storageProvider: 'sql',
  storageSize: 5,
  /** "native" is the phone's database, "webSql" the browser's. */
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
  /** Lists that exist only on the device. */
  customOfflineModules: ['TxLog', 'Recents'],
  /** The app doesn't pull the changes of these records. */
  staticModules: NAMED_MODULES,
  bulkLoad: {
    enabled: true,
    /** Milliseconds between two pages. */
    requestDelay: 500,
    setupOnStartEnabled: true,
    /** Modules that forms use for choices and default values. */
    initial: {
      pageSize: 100,
      numPages: initialPages,
      modules: [...NAMED_MODULES, 'ProductTemplates', 'TaxRates', 'Tags'],
    },
    complete: { pageSize: 300, numPages: completePages },
  },
  /** Times are in seconds. The executor with the lowest priority number runs first. */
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
        /** For extensions only. The app itself reads a whole window at once. */
        preSyncPageSize: 20,
      },
      txLog: { enabled: true, interval: 20, priority: 0 },
    },
  },
  /** Records per module in a search over several modules. */
  maxMixedCollectionQueryResult: 30,
  /** Milliseconds between checks of the connection and the waiting changes. */
  monitorTimeout: 5000,
  /** Days after which an unopened record can be removed, and the percentage that always stays. */
  cleanUp: { defaultPurgeInterval: 90, recordsToKeepPercentage: 90 },
  /** Maximum number of records kept per module. */
  dbLimits: recordLimits,
  debug: {
    /** Treats offline mode as enabled, whatever the server says. */
    ignoreEnabled: false,
    render: false,
    /** Rebuilds the database at every start. */
    forceMigrate: false,
    online: true,
    syncManagerEnabled: true,
    monitorStatus: true,
    /** Simulates a full device. */
    outOfSpace: false,
    performanceTracing: {
      enabled: false,
      defaultReporter: 'console',
      zipkinServerUrl: '',
    },
  },
};
