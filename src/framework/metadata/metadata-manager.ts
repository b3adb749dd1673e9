import type { SyncError } from '../event-hub';
import type {
  ComponentEntry,
  Currency,
  FieldDefinition,
  FieldDefinitions,
  FilterOperators,
  LabelFile,
  LayoutMetadata,
  Metadata,
  ModuleMetadata,
  Relationship,
  ServerInfo,
  ViewField,
  ViewMetadata,
} from './metadata-types';

declare module '../app' {
  interface Services {
    metadata: MetadataManager;
    /** What the app knows before the first sync, and what a server's metadata is laid over. */
    baseMetadata: Metadata;
    /** Application labels that survive the reduction though no metadata names them. */
    _app_strings: string[];
    /** Lists of texts that survive the reduction though no field names them. */
    _app_list_strings: string[];
    /** Module labels that survive the reduction in every module. */
    _mod_strings: string[];
  }
}

type ModuleFlag = 'enabled' | 'visible' | 'display_tab' | 'show_subpanels' | 'quick_create';
export type ModuleFilter = ModuleFlag | `!${ModuleFlag}`;

export interface ModuleNamesOptions {
  filter?: ModuleFilter | ModuleFilter[];
  /** Keeps the modules for which the user has this access. */
  access?: string;
}

export interface MetadataSyncOptions {
  getPublic?: boolean;
  metadataTypes?: string[];
  params?: Record<string, unknown>;
  language?: string;
  forceRefresh?: boolean;
}

/** Holds the server's description of modules, fields, views, relationships, labels and currencies. */
export class MetadataManager {
  /** Type that the server gives a field to the type that the app shows it with. */
  fieldTypeMap: Record<string, string> = {};

  init(): void {}

  get(): Metadata {
    return {};
  }

  getModules(): Record<string, ModuleMetadata> {
    return {};
  }

  /** A module's metadata, or one member of it. */
  getModule(module: string): ModuleMetadata | undefined;
  getModule<Part extends keyof ModuleMetadata>(module: string, part: Part): ModuleMetadata[Part] | undefined;
  getModule(_module: string, _part?: string): unknown {
    return undefined;
  }

  /** The definition of one field, or of every field of the module. */
  getField(options: { module: string; name: string }): FieldDefinition | undefined;
  getField(options: { module: string; name?: undefined }): FieldDefinitions;
  getField(_options: { module: string; name?: string }): FieldDefinition | FieldDefinitions | undefined {
    return undefined;
  }

  /** A view's metadata as it is stored: build a new object rather than change it. */
  getView(module: string | undefined, view: string, loadModule?: string): ViewMetadata | undefined;
  getView(module?: string): Record<string, ComponentEntry<ViewMetadata>>;
  getView(_module?: string, _view?: string, _loadModule?: string): unknown {
    return undefined;
  }

  /** A layout's metadata as it is stored: build a new object rather than change it. */
  getLayout(module: string | undefined, layout: string, loadModule?: string): LayoutMetadata | undefined;
  getLayout(module?: string): Record<string, ComponentEntry<LayoutMetadata>>;
  getLayout(_module?: string, _layout?: string, _loadModule?: string): unknown {
    return undefined;
  }

  /** The fields of a view's panel by name; a fieldset counts as its fields unless told otherwise. */
  getViewFields(_options: {
    module: string;
    view: string;
    shouldIncludeSubfields?: boolean;
  }): Record<string, ViewField> {
    return {};
  }

  /** What a view shows for each value of a dropdown: field name to value to view. */
  getDropdownViews(module: string | undefined, view?: string): unknown {
    return module && view ? null : null;
  }

  getModuleNames(_options: ModuleNamesOptions = {}): string[] {
    return [];
  }

  getRelationship(_name: string): Relationship | null | undefined {
    return null;
  }

  getStrings<Kind extends keyof LabelFile>(_kind: Kind): NonNullable<LabelFile[Kind]> {
    return {};
  }

  getConfig(): Record<string, unknown> {
    return {};
  }

  getServerInfo(): ServerInfo {
    return {};
  }

  getCurrencies(): Record<string, Currency> {
    return {};
  }

  getCurrency(_id: string): Currency | undefined {
    return undefined;
  }

  getBaseCurrencyId(): string {
    return '-99';
  }

  getFilterOperators(_module?: string): FilterOperators {
    return {};
  }

  /** For the user's role: which keys of a list are offered, in order. */
  getEditableDropdownFilter(_list: string): [key: string, offered: boolean][] | Record<string, never> {
    return {};
  }

  getFullModuleList(): unknown {
    return {};
  }

  getModuleTabMap(): Record<string, string> {
    return {};
  }

  /** The module under whose tab a module is shown. */
  getTabMappedModule(module: string): string {
    return module;
  }

  getLogoUrl(): string | undefined {
    return undefined;
  }

  getHiddenSubpanels(): unknown {
    return undefined;
  }

  /** The hash by which the server knows the metadata that the app holds. */
  getHash(_isPublic = false): string {
    return '';
  }

  isSyncing(): boolean {
    return false;
  }

  /** Downloads the metadata and the labels when the server has others than the app. */
  sync(_callback?: (error?: SyncError) => void, _options: MetadataSyncOptions = {}): void {}

  /** Reduces metadata to what the app supports and stores it, over what is there or in its place. */
  set(_metadata: Metadata, _isPublic = false, _reset = false): void {}

  clearCache(): void {}

  reset(): void {}
}
