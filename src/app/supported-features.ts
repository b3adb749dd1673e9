/*
 * Works out which features are available and keeps the answer as flags in `app.supportedFeatures`.
 * `init` must run first, because it creates that object from the device and the configuration; the
 * two update methods then change it in place. Server metadata sets most flags, and some of these
 * stay on until the next `init`. `updateByUser` adds the one flag that it derives from the stored
 * server information and the user's rights. After each metadata update, the module lists in the
 * configuration are adjusted to the flags.
 */
import { isEmpty, pickBy, union, without } from 'lodash-es';
import { app } from '../framework/app';
import { mergeMetadata } from '../framework/metadata/merge-metadata';
import type { Metadata, ServerInfo } from '../framework/metadata/metadata-types';
import { versionCompare } from '../framework/utils';

declare module '../framework/app' {
  interface Services {
    supportedFeatures: SupportedFeatures;
    supportedFeaturesDetector: SupportedFeaturesDetector;
  }
}

/**
 * Serves as both the default values and the source of the type. A new feature needs an entry here,
 * and stays false until one of the detecting functions sets it.
 */
const NO_FEATURES = {
  activities: false,
  bulkApi: false,
  calendar: false,
  callerId: false,
  cascadeFieldEnabled: false,
  configurableSavedReportsChart: false,
  createRelatedRLI: false,
  dashboards: false,
  docMerges: false,
  docuSignEnabled: false,
  emails: false,
  enhancedQuotes: false,
  enumViaActionSheet: false,
  fileUpload: false,
  fileUploadForDocs: false,
  filters: false,
  leadConversion: false,
  localSecurityServerSupport: false,
  maps: false,
  menuAnimation: false,
  offline: false,
  pdfDownload: false,
  populateList: false,
  pushNotifications: false,
  recents: false,
  settingsDefaultView: false,
  shareableDashboards: false,
  teamBasedAclServerSupport: false,
};

/** What the app can do with the current server, device and user. */
export type SupportedFeatures = typeof NO_FEATURES;

const EDITIONS_WITH_LINE_ITEMS = ['GOLB', 'RASK'];
const EDITION_WITH_DOCUMENT_MERGES = 'GOLB';

/** Detects what the app can do, based on the device, the server's metadata and the user's rights. */
export class SupportedFeaturesDetector {
  /** Resets the features to those of the device and the configuration. */
  init(): void {
    // The copy leaves `NO_FEATURES` unchanged. It is also a new object, so code that kept a
    // reference to the previous one doesn't see later updates.
    app.supportedFeatures = { ...NO_FEATURES, ...getDeviceFeatures(), calendar: app.config.calendar.enabled };
  }

  /** Adds the server's features. Pass the metadata if it isn't stored yet. */
  updateByMetadata(metadata?: Metadata): void {
    const stored = app.metadata.get();
    // An equal hash means that the metadata belongs to the stored version and may hold only some
    // sections, so it is laid over the stored one. With another hash, the stored sections are out
    // of date and must not be mixed in.
    const isPart = !metadata || metadata._hash === stored._hash;
    const server = isPart ? mergeMetadata(stored, metadata ?? {}) : metadata;
    // Keep the features of the known version, even if the new metadata doesn't include the version.
    Object.assign(app.supportedFeatures, getServerFeatures(server), pickBy(getLastingFeatures(server)));
    // Must follow the assignment, since the lists depend on `fileUploadForDocs`.
    this.patchConfig();
  }

  /** Adds the features that the signed-in user may use. */
  updateByUser(): void {
    // Reads the stored server information, so new metadata has to be stored before this is called.
    // `updateByMetadata` can work earlier, because it accepts the metadata as an argument.
    const { version, flavor } = app.metadata.getServerInfo();
    app.supportedFeatures.docMerges =
      flavor === EDITION_WITH_DOCUMENT_MERGES &&
      versionCompare(version, '11.2', '>=') &&
      app.acl.hasAccess('view', 'DocumentTemplates') &&
      app.acl.hasAccess('list', 'DocumentTemplates') &&
      app.acl.hasAccess('edit', 'DocumentMerges') &&
      app.acl.hasAccess('edit', 'Documents');
  }

  /** Updates the module lists in the configuration to match the features. */
  patchConfig(): void {
    const { modules } = app.config;
    modules.unsupportedModules = without(modules.unsupportedModules, 'Products');
    // `union` adds the name only if it is absent, so repeated calls don't create duplicates. Both
    // branches assign a new array to the same `modules` object.
    modules.nonCreatableModules = app.supportedFeatures.fileUploadForDocs
      ? without(modules.nonCreatableModules, 'Documents')
      : union(modules.nonCreatableModules, ['Documents']);
  }
}

function getDeviceFeatures(): Partial<SupportedFeatures> {
  const { android, ios, version } = app.platform;
  // An empty version is never below anything, so an unknown device gets all features. Android
  // 4.0.2 loses both features; iOS 5.1 loses only the upload, because its limit is 6.
  const isBelow = (first: string) => version !== '' && versionCompare(version, first, '<');
  const isOldAndroid = android && isBelow('4.0.3');
  return { menuAnimation: !isOldAndroid, fileUpload: !isOldAndroid && !(ios && isBelow('6')) };
}

/**
 * These flags are computed anew on each update, and a false value overwrites an earlier true one.
 * Rights are read at the time of the call, so they must be loaded by then. Services that aren't
 * registered, such as `app.offline`, count as not supporting the feature.
 */
function getServerFeatures({
  server_info,
  config,
  modules,
  modules_info,
}: Metadata): Partial<SupportedFeatures> {
  const { callerId, dashboards, leadConversion } = app.config;
  const isSince = getVersionTest(server_info);
  // The configuration can switch dashboards off whatever the server's version. Sharing them
  // depends on this result and also needs 7.10.
  const hasDashboards = dashboards.enabled && isSince(dashboards.minServerVersion);
  const lineItems = modules_info?.RevenueLineItems;
  return {
    callerId: callerId.isWebPartEnabled && Boolean(app.callerId?.getAvailableModules().length),
    enhancedQuotes: isSince('7.11'),
    offline: Boolean(app.offline?.isSupported(server_info ?? {})),
    dashboards: hasDashboards,
    shareableDashboards: hasDashboards && isSince('7.10'),
    pdfDownload: isSince('8.3'),
    maps: isSince('12.0'),
    activities: Boolean(config?.activityStreamsEnabled) && app.acl.hasAccess('list', 'Activities'),
    emails: isSince('7.11') && !isEmpty(modules?.EmailParticipants),
    leadConversion: leadConversion.enabled && isSince(leadConversion.minServerVersion),
    createRelatedRLI:
      EDITIONS_WITH_LINE_ITEMS.includes(server_info?.flavor ?? '') &&
      Boolean(lineItems?.visible && lineItems.enabled) &&
      app.acl.hasAccess('edit', 'RevenueLineItems'),
    pushNotifications: Boolean(config?.pushNotification?.enabled),
    cascadeFieldEnabled: modules?.Opportunities?.config?.opps_view_by === 'RevenueLineItems',
    docuSignEnabled: isSince('12.3')
      ? Boolean(modules?.DocuSignEnvelopes)
      : Boolean(config?.connectors?.docusign?.enabled),
  };
}

/**
 * The caller drops the false values, so a flag set here is only cleared by `init`. Version 7.2
 * turns on `recents` but not `bulkApi`, which needs 7.2.1.
 */
function getLastingFeatures({ server_info }: Metadata): Partial<SupportedFeatures> {
  const isSince = getVersionTest(server_info);
  // `enumViaActionSheet` depends on the device alone: an iOS tablet from version 8 on.
  const { ios, tablet, version } = app.platform;
  return {
    settingsDefaultView: isSince('7.1.5'),
    recents: isSince('7.2'),
    filters: isSince('7.2'),
    populateList: isSince('7.2'),
    bulkApi: isSince('7.2.1'),
    fileUploadForDocs: isSince('7.2.1'),
    configurableSavedReportsChart: isSince('7.6.0.0RC1'),
    enumViaActionSheet: ios && tablet && versionCompare(version, '8', '>='),
    localSecurityServerSupport: isSince(app.config.localSecurity.minServerVersion),
    teamBasedAclServerSupport: isSince(app.config.teamBasedAcl.minServerVersion),
  };
}

/**
 * Binds the server's version once, so that callers only name the first version that has a feature.
 * That version itself counts as supported.
 */
function getVersionTest(server?: ServerInfo): (first: string) => boolean {
  return (first) => versionCompare(server?.version, first, '>=');
}
