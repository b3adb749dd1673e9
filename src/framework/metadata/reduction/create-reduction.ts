/*
 * Reads the app's state once and joins it with the metadata and server info in one object, which
 * steps such as addBasicFields take as their argument. The metadata isn't copied, so their changes
 * reach the caller's object.
 */
import { app } from '../../app';
import type { Metadata, ServerInfo } from '../metadata-types';
import { LabelUsage } from './label-usage';
import type { Reduction } from './reduction';

const EDITIONS_WITH_PORTAL = ['GOLB', 'RASK'];

/** Collects everything that the reduction of the metadata depends on. */
export function createReduction(metadata: Metadata, server: ServerInfo): Reduction {
  return {
    metadata,
    server,
    base: app.baseMetadata,
    labels: new LabelUsage(),
    config: app.config,
    features: app.supportedFeatures,
    keptLabels: {
      app_strings: app._app_strings,
      app_list_strings: app._app_list_strings,
      mod_strings: app._mod_strings,
    },
    hasPortal: EDITIONS_WITH_PORTAL.includes(server.flavor ?? ''),
    isOfflineAllowed: Boolean(app.offline?.isAllowed(server)),
    isIdmLogin: Boolean(app.loginManager.getSetting('isIdm')),
    fieldTypes: app.metadata.fieldTypeMap,
    customFieldTypes: app.customizationApi.getCustomFields(),
    // Unlike the flags above, this asks the registry at each call.
    hasFieldType: (baseType) => Boolean(app.componentRegistry.getFieldClass({ baseType })),
  };
}
