import type {
  FieldDefinition,
  FilterMetadata,
  LayoutMetadata,
  ListStrings,
  Relationship,
  ViewMetadata,
} from '../src/framework/metadata/metadata-types.ts';
import type { Dependency } from './metadata/field-dependencies.ts';

export type Language = 'en_us' | 'de_DE';

/** A text in every language of the sample server. */
export type Texts = Record<Language, string>;

type AddedByServer = 'name' | 'vname' | 'label' | 'type';

/**
 * A field of a module. The server adds the name from its key, and a label key for its label. Everything else is sent to
 * clients unchanged.
 */
export type SampleField = {
  [Member in keyof FieldDefinition as Exclude<Member, AddedByServer>]: FieldDefinition[Member];
} & { type: string; label: Texts };

/** A module of the sample server. Each has its own file in `modules/`, and a row in `modules/index.ts`. */
export interface ModuleDefinition {
  name: string;
  singular: Texts;
  plural: Texts;
  fields: Record<string, SampleField>;
  /** View name to its metadata: "list", "detail", "edit" and any others. */
  views: Record<string, ViewMetadata>;
  /** The link fields whose records are shown under a record, in order. */
  subpanels: string[];
  /** Other layouts by name, for example "convert-main" of leads. */
  layouts?: Record<string, LayoutMetadata>;
  /** Search fields, ready-made filters, and other filter settings. */
  filters?: FilterMetadata;
  /** Labels other than those of fields: label key to its texts. */
  labels?: Record<string, Texts>;
  /** Flags and settings that are sent with the module unchanged: `color`, `favoritesEnabled`, `config` and so on. */
  settings?: Record<string, unknown>;
  /** Form rules in addition to those that result from the fields. */
  dependencies?: Dependency[];
  /** Whether the main menu shows the module; true by default. */
  tab?: boolean;
  /** Whether the module has its own screens; the same as `tab` by default. */
  visible?: boolean;
  /** Clients already know this module, so it isn't part of the metadata. */
  isBuiltIn?: boolean;
  /** Users only see the records that they have created. */
  isPrivate?: boolean;
}

/** A relationship between two modules. The sample data has the pairs of those with a join table. */
export type SampleRelationship = Relationship & {
  relationship_type: 'one-to-many' | 'many-to-many' | 'one-to-one';
};

/** A list of values to choose from, in every language. */
export type SampleList = Record<Language, ListStrings>;

/**
 * The stored values of a record, by field. It can also have `_acl` (limits for all users except administrators: `{
 * edit: 'no', fields: { name: { write: 'no' } } }`), `_erased_fields` and `locked_fields`. At first, `my_favorite` and
 * `following` apply to all users.
 */
export interface SampleRecord {
  id: string;
  [field: string]: unknown;
}

/** A file in a field of a record. The server fills the fields that describe it. */
export interface SampleFile {
  module: string;
  id: string;
  field: string;
  name: string;
  type: string;
  content: string | Uint8Array;
}

/** The initial data of the server, created from a fixed seed. */
export interface SampleData {
  /** Module name to its records. */
  records: Record<string, SampleRecord[]>;
  /** The name of a relationship with a join table to its pairs: id on the left side, id on the right side. */
  links: Record<string, [left: string, right: string][]>;
  files?: SampleFile[];
}

export interface SampleOptions {
  /** Creates 10,000 contacts and 5,000 opportunities instead of hundreds. */
  large?: boolean;
  /** The date that all other dates are based on; now by default. */
  now?: Date;
}
