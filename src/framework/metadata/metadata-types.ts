/** A field of a module, as the server describes it. Members that the app does not read pass through. */
export interface FieldDefinition {
  name: string;
  type?: string;
  custom_type?: string;
  vname?: string;
  label?: string;
  group?: string;
  links?: LinkNames;
  fields?: (string | FieldDefinition)[];
  link?: string;
  link_type?: string;
  side?: string;
  module?: string;
  relationship?: string;
  id_name?: string;
  type_name?: string;
  /** The columns among which the field's value is spread. */
  dbFields?: string[];
  rname?: string;
  rname_link?: string;
  len?: number | string;
  required?: boolean;
  readonly?: boolean;
  /** The name of a list, the list itself, or what an action button does. */
  options?: string | ListStrings | Record<string, unknown>;
  /** Extra columns of a relationship: column to the field that shows it. */
  relationship_fields?: Record<string, string>;
  /** DOM events of the field, and the methods that handle them. */
  events?: Record<string, string>;
  /** Compares the value with that of another field. */
  validation?: { type?: string; compareto?: string };
  default?: unknown;
  source?: string;
  calculated?: boolean;
  formula?: string;
  enforced?: boolean;
  dependency?: string;
  related_fields?: string[];
  duplicate_on_record_copy?: string;
  auto_increment?: boolean;
  [member: string]: unknown;
}

export type FieldDefinitions = Record<string, FieldDefinition>;
export type LinkNames = string | (string | { name: string })[];

/** A field's entry in a view: what a panel says about it over the module's own definition. */
export interface ViewField {
  name?: string;
  type?: string;
  label?: string | false;
  view?: string;
  fields?: (string | ViewField)[];
  related_fields?: string[];
  readonly?: boolean;
  required?: boolean;
  /** Where the choices of the field come from, when they are those of another one. */
  initOptions?: { module?: string; field?: string };
  /** Members that go over the others. */
  displayParams?: ViewField;
  /** Id of the filter that the picker of a related record starts with. */
  initial_filter?: string;
  initial_filter_label?: string;
  /** Fills gaps of that filter: field to value. */
  filter_populate?: Record<string, unknown>;
  /** The same with values of the record on the screen: its attribute to the field. */
  filter_relate?: Record<string, string>;
  [member: string]: unknown;
}

export interface Panel {
  label?: string;
  fields: (string | ViewField)[];
  [member: string]: unknown;
}

/** What the metadata of views and layouts has in common. */
export interface ComponentMetadata {
  type?: string;
  name?: string;
  template?: string;
  css_class?: string;
  /** Where the component remembers how the user left it, and what it starts with. */
  last_state?: { id?: string; defaults?: Record<string, unknown> };
  [member: string]: unknown;
}

export interface ViewMetadata extends ComponentMetadata {
  panels?: Panel[];
  /** What the user must be allowed to do with the record to see the view; the view's name when not given. */
  action?: string;
  orderBy?: { field: string; direction: 'asc' | 'desc' };
  [member: string]: unknown;
}

export interface LayoutMetadata extends ComponentMetadata {
  components?: ComponentDefinition[];
  label?: string;
  /** The children wait until the owner asks for them. */
  lazy_loaded?: boolean;
  [member: string]: unknown;
}

/** One child in a layout's metadata. */
export interface ComponentDefinition {
  view?: string | ViewMetadata;
  layout?: string | LayoutMetadata;
  context?: unknown;
  loadModule?: string;
  primary?: boolean;
  xmeta?: Record<string, unknown>;
  [member: string]: unknown;
}

export interface ComponentEntry<Meta> {
  meta?: Meta;
  controller?: unknown;
  templates?: Record<string, string>;
}

/** What a view shows for each value of a dropdown: view to field to value. */
export type DropdownViews = Record<string, Record<string, Record<string, ComponentEntry<ViewMetadata>>>>;

/** The related records of one link, shown under a record. */
export interface Subpanel extends ComponentDefinition {
  context: { link: string };
  label?: string;
  module?: string;
  creatable?: boolean;
  linkable?: boolean;
  unlinkable?: boolean;
  /** Other names for the first two. */
  canCreate?: boolean;
  canLink?: boolean;
}

/** A subpanel as older servers describe it. */
export interface LegacySubpanel {
  module: string;
  title_key?: string;
  /** The link, or "function:" and a name, in which case `set_subpanel_data` has the link. */
  get_subpanel_data?: string;
  set_subpanel_data?: string;
  order?: number;
  panel_definition?: unknown;
  top_buttons?: { widget_class?: string }[];
  canCreate?: boolean;
  canLink?: boolean;
  generate_select?: unknown;
  /** The subpanels that are joined in this one. */
  collection_list?: Record<string, LegacySubpanel>;
  [member: string]: unknown;
}

export interface FilterMetadata {
  operators?: { meta?: FilterOperators };
  [name: string]: { meta?: Record<string, unknown> } | undefined;
}

/** Field type to its operators: operator to label key. */
export type FilterOperators = Record<string, Record<string, string>>;

export interface ModuleMetadata {
  _hash?: string;
  fields?: FieldDefinitions;
  views?: Record<string, ComponentEntry<ViewMetadata>>;
  layouts?: Record<string, ComponentEntry<LayoutMetadata>>;
  subpanels?: { subpanel_setup?: Record<string, LegacySubpanel> };
  filters?: FilterMetadata;
  config?: Record<string, unknown>;
  isTBAEnabled?: boolean;
  archiveEnabled?: boolean;
  isEscalatable?: boolean;
  dupCheckEnabled?: boolean;
  activityStreamEnabled?: boolean;
  ftsEnabled?: boolean;
  isBwcEnabled?: boolean;
  globalSearchEnabled?: boolean;
  favoritesEnabled?: boolean;
  followingEnabled?: boolean;
  /** The module is known by an icon, or by letters. */
  display_type?: 'icon' | 'abbreviation';
  /** Class of the icon, "qicon-map-pin" for example. */
  icon?: string;
  /** Name of the module's colour, "ocean" for example. */
  color?: string;
  /** Letters of a name format and the fields they stand for; an empty list where records are no persons. */
  nameFormat?: Record<string, string>;
  dependencies?: unknown;
  dropdownViews?: DropdownViews;
  /** Fields that a list asks the server for. */
  basicFields?: string[];
  _patched?: boolean;
  [member: string]: unknown;
}

export interface ModuleFlags {
  enabled?: boolean;
  visible?: boolean;
  display_tab?: boolean;
  show_subpanels?: boolean;
  quick_create?: boolean;
}

export interface Relationship {
  name: string;
  lhs_module: string;
  rhs_module: string;
  lhs_key?: string;
  rhs_key?: string;
  lhs_table?: string;
  rhs_table?: string;
  relationship_type?: string;
  true_relationship_type?: string;
  relationship_role_column?: string;
  relationship_role_column_value?: string;
  /** Columns of the link with the value that each must have. */
  relationship_role_columns?: Record<string, string>;
  [member: string]: unknown;
}

export interface Currency {
  symbol?: string;
  iso4217?: string;
  conversion_rate?: number | string;
  rate?: number | string;
  name?: string;
  status?: string;
  [member: string]: unknown;
}

export interface ServerInfo {
  version?: string;
  flavor?: string;
  site_id?: string;
  fts?: { enabled?: boolean };
  ftsEnabled?: boolean;
  [member: string]: unknown;
}

/** The server's settings. The app follows those named here; they go over its own configuration. */
export interface ServerConfig {
  /** The server allows records on the device. */
  offlineEnabled?: boolean;
  activityStreamsEnabled?: boolean;
  leadConvActivityOpt?: string;
  pushNotification?: { enabled?: boolean };
  maps?: unknown;
  connectors?: Record<string, { enabled?: boolean }>;
  inboundEmailCaseSubjectMacro?: string;
  defaultCurrencySignificantDigits?: number;
  defaultDecimalSeparator?: string;
  defaultNumberGroupingSeparator?: string;
  [setting: string]: unknown;
}

/** A list of texts by key: an object, a list of texts, or a list of pairs. */
export type ListStrings = Record<string, string> | string[] | [key: string, text: string][];

export interface LabelFile {
  app_strings?: Record<string, string>;
  app_list_strings?: Record<string, ListStrings>;
  mod_strings?: Record<string, Record<string, string>>;
}

/** Everything the client knows of the server: what `app.metadata` holds. */
export interface Metadata extends LabelFile {
  _hash?: string;
  server_info?: ServerInfo;
  config?: ServerConfig;
  modules?: Record<string, ModuleMetadata>;
  modules_info?: Record<string, ModuleFlags>;
  relationships?: Record<string, Relationship>;
  currencies?: Record<string, Currency>;
  views?: Record<string, ComponentEntry<ViewMetadata>>;
  layouts?: Record<string, ComponentEntry<LayoutMetadata>>;
  filters?: FilterMetadata;
  editable_dropdown_filters?: Record<string, [key: string, offered: boolean][]>;
  labels?: Record<string, string>;
  ordered_labels?: Record<string, string>;
  /** The members that replace the stored ones; all others are laid over them. */
  _override_values?: string[];
  full_module_list?: Record<string, string>;
  /** Module to the module under whose tab it is shown. */
  module_tab_map?: Record<string, string>;
  hidden_subpanels?: string[];
  logo_url?: string;
  [member: string]: unknown;
}
