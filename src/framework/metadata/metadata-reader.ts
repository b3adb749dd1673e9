import { lookUp } from './look-up';
import type {
  ComponentEntry,
  Currency,
  DropdownViews,
  FieldDefinition,
  FieldDefinitions,
  FilterOperators,
  LabelFile,
  LayoutMetadata,
  Metadata,
  ModuleMetadata,
  Relationship,
  ServerConfig,
  ServerInfo,
  ViewField,
  ViewMetadata,
} from './metadata-types';
import { getModuleNames, type ModuleNamesOptions } from './module-names';
import { flattenViewFields, listConditionalFields, mapByName } from './view-field-maps';

const BASE_CURRENCY = '-99';

/**
 * Reads the metadata for the rest of the app. It returns the stored objects, so callers must copy them instead of
 * changing them.
 */
export class MetadataReader {
  protected metadata: Metadata = {};

  get(): Metadata {
    return this.metadata;
  }

  getModules(): Record<string, ModuleMetadata> {
    return this.metadata.modules ?? {};
  }

  /** A module's metadata, or one member of it. */
  getModule(module: string): ModuleMetadata | undefined;
  getModule<Part extends keyof ModuleMetadata>(module: string, part: Part): ModuleMetadata[Part];
  getModule(module: string, part?: string): unknown {
    const metadata = lookUp(this.metadata.modules, module);
    return part ? lookUp(metadata, part) : metadata;
  }

  /** The definition of one field, or of all fields of the module. */
  getField(options: { module: string; name: string }): FieldDefinition | undefined;
  getField(options: { module: string; name?: undefined }): FieldDefinitions;
  getField({
    module,
    name,
  }: {
    module: string;
    name?: string;
  }): FieldDefinition | FieldDefinitions | undefined {
    if (!module) throw new Error('Cannot get vardefs without a module');
    const fields = this.getModule(module, 'fields') ?? {};
    return name ? lookUp(fields, name) : fields;
  }

  /** A view of the module. If it has none, the view of `loadModule` is used, then the global one. */
  getView(module: string | undefined, view: string, loadModule?: string): ViewMetadata | undefined;
  getView(module?: string): Record<string, ComponentEntry<ViewMetadata>>;
  getView(module?: string, view?: string, loadModule?: string): unknown {
    const views = this.#getComponents('views', module);
    return view ? findMeta(view, views, this.#getComponents('views', loadModule)) : views;
  }

  /** A layout, with the same fallbacks as a view. */
  getLayout(module: string | undefined, layout: string, loadModule?: string): LayoutMetadata | undefined;
  getLayout(module?: string): Record<string, ComponentEntry<LayoutMetadata>>;
  getLayout(module?: string, layout?: string, loadModule?: string): unknown {
    const layouts = this.#getComponents('layouts', module);
    return layout ? findMeta(layout, layouts, this.#getComponents('layouts', loadModule)) : layouts;
  }

  /**
   * The fields of a view's panel by name, with those of the views that replace it for some values of a dropdown.
   * Fieldsets are replaced by their fields by default.
   */
  getViewFields(options: {
    module: string;
    view: string;
    shouldIncludeSubfields?: boolean;
  }): Record<string, ViewField> {
    const { module, view, shouldIncludeSubfields = true } = options;
    const usual = this.getView(module, view)?.panels?.[0]?.fields ?? [];
    const fields = [...listConditionalFields(this.getDropdownViews(module, view)), ...usual];
    return shouldIncludeSubfields ? flattenViewFields(fields) : mapByName(fields);
  }

  /** The views that depend on the value of a dropdown. New records use the edit view. */
  getDropdownViews(module?: string): DropdownViews | null;
  getDropdownViews(module: string | undefined, view: string): DropdownViews[string] | null;
  getDropdownViews(module?: string, view?: string): DropdownViews | DropdownViews[string] | null {
    const views = module ? this.getModule(module, 'dropdownViews') : undefined;
    const found = view ? lookUp(views, view === 'create' ? 'edit' : view) : views;
    return found ?? null;
  }

  /** The names of the modules that match the filters. */
  getModuleNames(options: ModuleNamesOptions = {}): string[] {
    return getModuleNames(this.metadata.modules_info, options);
  }

  getRelationship(name: string): Relationship | null | undefined {
    return this.metadata.relationships ? lookUp(this.metadata.relationships, name) : null;
  }

  getStrings<Kind extends keyof LabelFile>(kind: Kind): NonNullable<LabelFile[Kind]> {
    return this.metadata[kind] ?? {};
  }

  getConfig(): ServerConfig {
    return this.metadata.config ?? {};
  }

  getServerInfo(): ServerInfo {
    return this.metadata.server_info ?? {};
  }

  getCurrencies(): Record<string, Currency> {
    return this.metadata.currencies ?? {};
  }

  getCurrency(id: string): Currency | undefined {
    return lookUp(this.metadata.currencies, id);
  }

  /** The currency through which all others are converted. */
  getBaseCurrencyId(): string {
    return BASE_CURRENCY;
  }

  /** The filter operators for each field type. */
  getFilterOperators(module = ''): FilterOperators {
    return {
      ...this.metadata.filters?.operators?.meta,
      ...this.getModule(module, 'filters')?.operators?.meta,
    };
  }

  /** The keys of a list that the user's role allows, in order. Empty if all are allowed. */
  getEditableDropdownFilter(list: string): [key: string, offered: boolean][] | Record<string, never> {
    return lookUp(this.metadata.editable_dropdown_filters, list) ?? {};
  }

  #getComponents<Kind extends 'views' | 'layouts'>(kind: Kind, module?: string): NonNullable<Metadata[Kind]> {
    return (module ? this.getModule(module, kind) : this.metadata[kind]) ?? {};
  }

  // For extensions

  getFullModuleList(): unknown {
    return this.metadata.full_module_list ?? {};
  }

  getModuleTabMap(): Record<string, string> {
    return this.metadata.module_tab_map ?? {};
  }

  /** The module whose tab is active when this module is shown. */
  getTabMappedModule(module: string): string {
    return lookUp(this.getModuleTabMap(), module) ?? module;
  }

  getLogoUrl(): string | undefined {
    return this.metadata.logo_url;
  }

  getHiddenSubpanels(): unknown {
    return this.metadata.hidden_subpanels;
  }
}

function findMeta<Meta>(name: string, ...sets: Record<string, ComponentEntry<Meta>>[]): Meta | undefined {
  return sets.map((set) => lookUp(set, name)?.meta).find(Boolean);
}
