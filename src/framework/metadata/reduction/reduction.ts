import type { App, AppConfig } from '../../app';
import type { Metadata, ModuleMetadata, ServerInfo } from '../metadata-types';
import type { LabelUsage } from './label-usage';

/** Metadata on its way into the store, with all that the steps of its reduction ask for. */
export interface Reduction {
  /** What is being reduced. The steps change it in place. */
  readonly metadata: Metadata;
  readonly server: ServerInfo;
  /** The metadata that the app ships. Parts of it go into the result as copies. */
  readonly base: Metadata;
  readonly labels: LabelUsage;
  readonly config: Pick<
    AppConfig,
    'stringCleanupEnabled' | 'modules' | 'dashboards' | 'fetchLimit' | 'files'
  >;
  readonly features: Pick<App['supportedFeatures'], 'emails' | 'leadConversion' | 'fileUpload'>;
  readonly keptLabels: { app_strings: string[]; app_list_strings: string[]; mod_strings: string[] };
  /** Editions with a customer portal have a field that shows records there. */
  readonly hasPortal: boolean;
  readonly isOfflineEnabled: boolean;
  /** The user signed in through an identity service, which owns part of the profile. */
  readonly isIdmLogin: boolean;
  /** Type that the server gives a field to the type that the app shows it with. */
  readonly fieldTypes: Record<string, string>;
  /** Types that extensions have added. */
  readonly customFieldTypes: string[];
  hasFieldType(type: string): boolean;
}

export type ReductionStep = (reduction: Reduction) => void;

/** One step of the reduction of a module. */
export type ModuleStep = (module: ModuleMetadata, name: string, reduction: Reduction) => void;

/** Modules that the app has no screens for. */
export function getUnsupportedModules({ config, features }: Reduction): string[] {
  return features.emails
    ? config.modules.unsupportedModules
    : [...config.modules.unsupportedModules, 'Emails'];
}

/** Deletes members by name. */
export function deleteMembers(target: object, names: Iterable<string>): void {
  for (const name of names) Reflect.deleteProperty(target, name);
}

/** The modules that were not reduced before. */
export function getNewModules({ metadata }: Reduction): [name: string, module: ModuleMetadata][] {
  return Object.entries(metadata.modules ?? {}).filter(([, module]) => !module._patched);
}
