/** A field of a module, as the server describes it. Members that the app doesn't read are kept. */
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
  /** The columns that store the field's value together. */
  dbFields?: string[];
  rname?: string;
  rname_link?: string;
  len?: number | string;
  required?: boolean;
  readonly?: boolean;
  /** The name of an option list, the list itself, or the action of a button. */
  options?: string | ListStrings | Record<string, unknown>;
  /** Extra columns of a relationship, each with the field that shows it. */
  relationship_fields?: Record<string, string>;
  /** The field's DOM events, with the names of their handler methods. */
  events?: Record<string, string>;
  /** Compares the value with another field's. */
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

/** A view's entry for a field. It overrides the module's definition. */
export interface ViewField {
  name?: string;
  type?: string;
  label?: string | false;
  view?: string;
  fields?: (string | ViewField)[];
  related_fields?: string[];
  readonly?: boolean;
  required?: boolean;
  /** The module's rules can't make the field optional. */
  staysRequired?: boolean;
  options?: FieldDefinition['options'];
  /** The field whose options this one uses. */
  initOptions?: { module?: string; field?: string };
  /** These members override the others. */
  displayParams?: ViewField;
  /** Id of the initial filter when the user selects a related record. */
  initial_filter?: string;
  initial_filter_label?: string;
  /** Values for that filter, by field. */
  filter_populate?: Record<string, unknown>;
  /** The same with values of the current record: maps its fields to those of the filter. */
  filter_relate?: Record<string, string>;
  [member: string]: unknown;
}

export interface Panel {
  label?: string;
  fields: (string | ViewField)[];
  [member: string]: unknown;
}

/** Metadata that views and layouts have in common. */
export interface ComponentMetadata {
  type?: string;
  name?: string;
  template?: string;
  css_class?: string;
  /** The id under which the component remembers how the user left it, and the default values. */
  last_state?: { id?: string; defaults?: Record<string, unknown> };
  [member: string]: unknown;
}

export interface ViewMetadata extends ComponentMetadata {
  panels?: Panel[];
  /** The right on the record that the user needs to see the view. Defaults to the view's name. */
  action?: string;
  orderBy?: { field: string; direction: 'asc' | 'desc' };
  /** The template for the rows of a list. */
  listItemTpl?: string;
  [member: string]: unknown;
}

export interface LayoutMetadata extends ComponentMetadata {
  components?: ComponentDefinition[];
  label?: string;
  /** The children are only created on request. */
  lazy_loaded?: boolean;
  [member: string]: unknown;
}

/** A child in a layout's metadata. */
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

/** Views that depend on the value of a dropdown, by view, field and value. */
export type DropdownViews = Record<string, Record<string, Record<string, ComponentEntry<ViewMetadata>>>>;

/** The records related through one link, shown below a record. */
export interface Subpanel extends ComponentDefinition {
  context: { link: string };
  label?: string;
  module?: string;
  creatable?: boolean;
  linkable?: boolean;
  unlinkable?: boolean;
  /** Older names of the first two. */
  canCreate?: boolean;
  canLink?: boolean;
}

/** A subpanel in the format of older servers. */
export interface LegacySubpanel {
  module: string;
  title_key?: string;
  /** The link, or "function:" and a name. In that case, `set_subpanel_data` contains the link. */
  get_subpanel_data?: string;
  set_subpanel_data?: string;
  order?: number;
  panel_definition?: unknown;
  top_buttons?: { widget_class?: string }[];
  canCreate?: boolean;
  canLink?: boolean;
  generate_select?: unknown;
  /** The subpanels that this one combines. */
  collection_list?: Record<string, LegacySubpanel>;
  [member: string]: unknown;
}

export interface FilterMetadata {
  operators?: { meta?: FilterOperators };
  [name: string]: { meta?: Record<string, unknown> } | undefined;
}

/** Operators by field type. Each operator has the key of its label. */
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
  /** Whether the module is shown with an icon or with letters. */
  display_type?: 'icon' | 'abbreviation';
  /** CSS class of the icon, for example "qicon-map-pin". */
  icon?: string;
  /** Name of the module's color, for example "ocean". */
  color?: string;
  /** Maps the letters of a name format to fields. An empty list if the records aren't persons. */
  nameFormat?: Record<string, string>;
  dependencies?: unknown;
  dropdownViews?: DropdownViews;
  /** Fields that lists request from the server. */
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
  /** Columns of the link, each with the value that it must have. */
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

/** The server's settings. The app uses those listed here, and they override its own configuration. */
export interface ServerConfig {
  /** Whether the server allows the app to store records on the device. */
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

/** An option list by key: an object, a list of texts, or a list of pairs. */
export type ListStrings = Record<string, string> | string[] | [key: string, text: string][];

export interface LabelFile {
  app_strings?: Record<string, string>;
  app_list_strings?: Record<string, ListStrings>;
  mod_strings?: Record<string, Record<string, string>>;
}

/** Everything that the app knows about the server. This is the data of `app.metadata`. */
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
  /** Names of the members that replace the stored ones. All others are merged. */
  _override_values?: string[];
  full_module_list?: Record<string, string>;
  /** Maps a module to the one whose tab is active when it's shown. */
  module_tab_map?: Record<string, string>;
  hidden_subpanels?: string[];
  logo_url?: string;
  [member: string]: unknown;
}
