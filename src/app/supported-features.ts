import type { Metadata } from '../framework/metadata/metadata-types';

declare module '../framework/app' {
  interface Services {
    supportedFeatures: SupportedFeatures;
    supportedFeaturesDetector: SupportedFeaturesDetector;
  }
}

const FEATURES = [
  'activities',
  'bulkApi',
  'calendar',
  'callerId',
  'cascadeFieldEnabled',
  'configurableSavedReportsChart',
  'createRelatedRLI',
  'dashboards',
  'docMerges',
  'docuSignEnabled',
  'emails',
  'enhancedQuotes',
  'enumViaActionSheet',
  'fileUpload',
  'fileUploadForDocs',
  'filters',
  'leadConversion',
  'localSecurityServerSupport',
  'maps',
  'menuAnimation',
  'offline',
  'pdfDownload',
  'populateList',
  'pushNotifications',
  'recents',
  'settingsDefaultView',
  'shareableDashboards',
  'teamBasedAclServerSupport',
] as const;

/** What the app can do with the present server, device and user. */
export type SupportedFeatures = Record<(typeof FEATURES)[number], boolean>;

/** Finds out what the app can do, from the device, the server's metadata and the user's rights. */
export class SupportedFeaturesDetector {
  /** Starts over with what the device and the configuration allow. */
  init(): void {}

  /** Adds what the server supports, according to its metadata. */
  updateByMetadata(_metadata?: Metadata): void {}

  /** Adds what the signed-in user may do. */
  updateByUser(_user: unknown): void {}

  /** Lets the lists of modules in the configuration follow the features. */
  patchConfig(): void {}
}
