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

/** One text in every language of the sample server. */
export type Texts = Record<Language, string>;

type AddedByServer = 'name' | 'vname' | 'label' | 'type';

/**
 * A field of a module. The server adds the name from its key and a label key from its label;
 * everything else goes to the client as it stands here.
 */
export type SampleField = {
  [Member in keyof FieldDefinition as Exclude<Member, AddedByServer>]: FieldDefinition[Member];
} & { type: string; label: Texts };

/** What a module of the sample server has. One file a module, in `modules/`, listed in `modules/index.ts`. */
export interface ModuleDefinition {
  name: string;
  singular: Texts;
  plural: Texts;
  fields: Record<string, SampleField>;
  /** View name to its metadata: "list", "detail", "edit" and whatever else the module has. */
  views: Record<string, ViewMetadata>;
  /** Related records shown under a record, in order: the link fields. */
  subpanels: string[];
  /** Layouts beyond the subpanels, by name: "convert-main" of leads, for example. */
  layouts?: Record<string, LayoutMetadata>;
  /** Quick-search fields, ready-made filters and what else the module says about filtering. */
  filters?: FilterMetadata;
  /** Labels beyond those of fields: label key to its texts. */
  labels?: Record<string, Texts>;
  /** Flags and settings sent with the module as they stand: `color`, `favoritesEnabled`, `config` and so on. */
  settings?: Record<string, unknown>;
  /** Rules for forms beyond those that follow from the fields. */
  dependencies?: Dependency[];
  /** Shown as a tab in the main menu; true when not given. */
  tab?: boolean;
  /** Has screens of its own; as `tab` when not given. */
  visible?: boolean;
  /** Phones know this module by themselves: it is left out of the metadata. */
  isBuiltIn?: boolean;
  /** Only who made a record sees it. */
  isPrivate?: boolean;
}

/** A relationship between two modules; many-to-many ones keep their pairs in the sample data. */
export type SampleRelationship = Relationship & {
  relationship_type: 'one-to-many' | 'many-to-many' | 'one-to-one';
};

/** A list of values to choose from, in every language. */
export type SampleList = Record<Language, ListStrings>;

/**
 * The stored values of a record, by field. Beside them it may carry `_acl` (what nobody but administrators may do
 * with this record: `{ edit: 'no', fields: { name: { write: 'no' } } }`), `_erased_fields` and `locked_fields`.
 * `my_favorite` and `following` count for every user at first.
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

/** The first data of the server, made from a fixed seed. */
export interface SampleData {
  /** Module name to its records. */
  records: Record<string, SampleRecord[]>;
  /** Many-to-many relationship name to its pairs: id on the left side, id on the right side. */
  links: Record<string, [left: string, right: string][]>;
  files?: SampleFile[];
}

export interface SampleOptions {
  /** Makes 10,000 contacts and 5,000 opportunities in place of hundreds. */
  large?: boolean;
  /** The moment around which the data lies; now when not given. */
  now?: Date;
}
