import { createConfig } from '../../../app/config/config';
import { builtInLabels, keptLabels } from '../../../strings/built-in-labels';
import { createBaseMetadata } from '../base/base-metadata';
import { FIELD_TYPES } from '../field-types';
import type { Metadata } from '../metadata-types';
import { LabelUsage } from './label-usage';
import type { Reduction } from './reduction';

/** Creates a reduction for tests. By default the server is a current one with all features. */
export function createTestReduction(metadata: Metadata, differences: Partial<Reduction> = {}): Reduction {
  return {
    metadata,
    server: { version: '13.0', flavor: 'GOLB' },
    base: createBaseMetadata(builtInLabels),
    labels: new LabelUsage(),
    config: createConfig(),
    features: { emails: true, leadConversion: true, fileUpload: true },
    keptLabels,
    hasPortal: true,
    isOfflineAllowed: false,
    isIdmLogin: false,
    fieldTypes: FIELD_TYPES,
    customFieldTypes: [],
    hasFieldType: () => false,
    ...differences,
  };
}

/** Small stand-ins for the services that the reduction uses. */
export const surroundings = {
  componentRegistry: { getFieldClass: () => undefined },
  customizationApi: { getCustomFields: () => [] },
  localSecurityManager: { processConfig: () => ({}) },
  loginManager: { getSetting: () => undefined },
};
