import type { App, AppConfig } from '../../app';
import type { Metadata, ModuleMetadata, ServerInfo } from '../metadata-types';
import type { LabelUsage } from './label-usage';

/** Metadata to be reduced and stored, with everything that the reduction steps need. */
export interface Reduction {
  /** The metadata to reduce. The steps change it in place. */
  readonly metadata: Metadata;
  readonly server: ServerInfo;
  /** The app's own metadata. The steps copy parts of it into the result. */
  readonly base: Metadata;
  readonly labels: LabelUsage;
  readonly config: Pick<
    AppConfig,
    'stringCleanupEnabled' | 'modules' | 'dashboards' | 'fetchLimit' | 'files'
  >;
  readonly features: Pick<App['supportedFeatures'], 'emails' | 'leadConversion' | 'fileUpload'>;
  readonly keptLabels: { app_strings: string[]; app_list_strings: string[]; mod_strings: string[] };
  /** Whether the edition has a customer portal. Such editions have a field for publishing records there. */
  readonly hasPortal: boolean;
  /** Whether the user can turn offline mode on. They can do so without a sync, so their choice must not matter here. */
  readonly isOfflineAllowed: boolean;
  /** Whether the user signed in through an identity service, which manages part of the profile. */
  readonly isIdmLogin: boolean;
  /** Maps the server's field types to the app's. */
  readonly fieldTypes: Record<string, string>;
  /** Field types added by extensions. */
  readonly customFieldTypes: string[];
  hasFieldType(type: string): boolean;
}

export type ReductionStep = (reduction: Reduction) => void;

/** One step in the reduction of a module. */
export type ModuleStep = (module: ModuleMetadata, name: string, reduction: Reduction) => void;

/** Modules without screens in the app. */
export function getUnsupportedModules({ config, features }: Reduction): string[] {
  return features.emails
    ? config.modules.unsupportedModules
    : [...config.modules.unsupportedModules, 'Emails'];
}

/** Deletes properties by name. */
export function deleteMembers(target: object, names: Iterable<string>): void {
  for (const name of names) Reflect.deleteProperty(target, name);
}

/** The modules that haven't been reduced yet. */
export function getNewModules({ metadata }: Reduction): [name: string, module: ModuleMetadata][] {
  return Object.entries(metadata.modules ?? {}).filter(([, module]) => !module._patched);
}
