/*
 * Runs the feature detector against a stubbed `app` and checks the resulting flags. `setUp` puts a
 * platform, configuration, metadata and rights on the shared `app`, then calls `init`; `detect`
 * passes in metadata and returns the flags. The detector and `app` are shared by the tests, so a
 * fresh setup runs before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../framework/app';
import type { Metadata } from '../framework/metadata/metadata-types';
import { createConfig } from './config/config';
import { type SupportedFeatures, SupportedFeaturesDetector } from './supported-features';

const detector = new SupportedFeaturesDetector();

/**
 * `stored` plays the metadata already on the phone. The empty platform version counts as no known
 * version, so by default no device limit applies.
 */
function setUp(platform: object = { version: '' }, stored: Metadata = {}): void {
  Object.assign(app, {
    platform,
    config: createConfig(),
    metadata: { get: () => stored, getServerInfo: () => stored.server_info ?? {} },
    acl: { hasAccess: () => true },
  });
  detector.init();
}

beforeEach(() => setUp());

/**
 * The hash "new" differs from the stored one, so the detector uses this metadata alone and merges
 * nothing from `stored`.
 */
function detect(version: string, more: Metadata = {}, flavor = 'GOLB'): SupportedFeatures {
  detector.updateByMetadata({ _hash: 'new', server_info: { version, flavor }, ...more });
  return app.supportedFeatures;
}

test('follows the version of the server', () => {
  expect(detect('7.1.5')).toMatchObject({ settingsDefaultView: true, recents: false, dashboards: false });
  // Versions compare part by part: 7.10 is later than 7.2, but still below the 7.11 that `emails`
  // needs.
  expect(detect('7.10')).toMatchObject({
    dashboards: true,
    shareableDashboards: true,
    pdfDownload: false,
    emails: false,
    maps: false,
  });
  expect(detect('13.0', { modules: { EmailParticipants: { fields: {} } } })).toMatchObject({
    pdfDownload: true,
    emails: true,
    maps: true,
  });
});

test('keeps the features of a version when later metadata has none', () => {
  detect('7.10');
  // This metadata has no version. `recents` stays because only true values of lasting features are
  // written, while `dashboards` is computed again and becomes false.
  detector.updateByMetadata({ _hash: 'other' });
  expect(app.supportedFeatures).toMatchObject({ recents: true, dashboards: false });
  detector.init();
  expect(app.supportedFeatures.recents).toBe(false);
});

test('follows settings and modules of the server', () => {
  const connectors = { docusign: { enabled: true } };
  expect(detect('12.2', { config: { connectors } }).docuSignEnabled).toBe(true);
  // From 12.3 on, the connector setting is ignored and only the presence of the module counts.
  expect(detect('12.3', { config: { connectors } }).docuSignEnabled).toBe(false);
  expect(detect('12.3', { modules: { DocuSignEnvelopes: {} } }).docuSignEnabled).toBe(true);
  const modules_info = { RevenueLineItems: { visible: true, enabled: true } };
  expect(detect('13.0', { modules_info }).createRelatedRLI).toBe(true);
  expect(detect('13.0', { modules_info }, 'MIV').createRelatedRLI).toBe(false);
});

test('combines metadata of the same hash with the stored metadata', () => {
  setUp(undefined, {
    _hash: 'a',
    server_info: { version: '13.0' },
    config: { activityStreamsEnabled: false },
    modules: { EmailParticipants: { fields: {} } },
  });
  const modules = { Own: { fields: {} } };
  // The same hash marks a partial update: the version and `EmailParticipants` come from the stored
  // metadata, the activity setting from this one.
  detector.updateByMetadata({ _hash: 'a', config: { activityStreamsEnabled: true }, modules });
  expect(app.supportedFeatures).toMatchObject({ maps: true, activities: true, emails: true });
  detector.updateByMetadata();
  expect(app.supportedFeatures.activities).toBe(false);
});

test('only allows creating documents if files can be uploaded', () => {
  const { modules } = app.config;
  detect('7.1');
  // `detect` has already patched the lists. A second run must not add "Documents" twice.
  detector.patchConfig();
  expect(modules.nonCreatableModules.filter((name) => name === 'Documents')).toHaveLength(1);
  detect('13.0');
  expect(modules.nonCreatableModules).not.toContain('Documents');
  expect(modules.unsupportedModules).not.toContain('Products');
});

test.each([
  [
    { android: true, version: '4.0.2' },
    { menuAnimation: false, fileUpload: false },
  ],
  [
    { android: true, version: '14' },
    { menuAnimation: true, fileUpload: true },
  ],
  [
    { ios: true, version: '5.1' },
    { menuAnimation: true, fileUpload: false },
  ],
  [
    { ios: true, version: '' },
    { menuAnimation: true, fileUpload: true },
  ],
])('follows the device %o', (platform, features) => {
  // `setUp` already runs `init`, so these flags come from the device alone, without any server
  // metadata.
  setUp(platform);
  expect(app.supportedFeatures).toMatchObject(features);
});
