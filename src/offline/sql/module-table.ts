import { mapValues } from 'lodash-es';
import type { FieldDefinition, ModuleMetadata } from '../../framework/metadata/metadata-types';
import { getLinkNames } from '../../framework/records/link-names';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow, SqlStatement, SqlValue } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType } from './column-types';
import { parseJson, readNames, toAclText, toColumnValue, toFieldValue, toTimestamp } from './column-values';
import { forIds, ident, idents, marks } from './statement';

/** Columns that every table has besides the module's own fields. */
export const basicOfflineFields: FieldDefinition[] = [
  { name: 'my_favorite', type: 'boolean' },
  { name: 'following', type: 'boolean' },
  { name: '_last_fetched', type: 'date' },
];

const BASIC_NAMES = basicOfflineFields.map(({ name }) => name);

/** The device's own columns, with their declarations. */
const DEVICE_COLUMNS: Record<string, string> = {
  id: `TEXT PRIMARY KEY COLLATE NOCASE`,
  _client_date_modified: DEFAULT_TEXT_COLUMN_TYPE,
  _deleted: 'INTEGER DEFAULT 0',
  _acl: DEFAULT_TEXT_COLUMN_TYPE,
  _erased_fields: `TEXT DEFAULT '[]'`,
  _is_whole: 'INTEGER DEFAULT 0',
  _known_lists: `TEXT DEFAULT '[]'`,
  _server_totals: DEFAULT_TEXT_COLUMN_TYPE,
};

/** The device's own columns that hold names of fields. */
const NAME_LISTS = ['_erased_fields', '_known_lists'];

/** Notes in an update that the device may lack values of a record, or records in its lists. */
export const NOT_WHOLE = `"_is_whole" = 0, "_known_lists" = '[]'`;

/** The columns by which lists are sorted and filtered most often. */
const USUAL_INDEXES = [
  ['date_entered'],
  ['_client_date_modified', 'my_favorite'],
  ['assigned_user_id', '_client_date_modified'],
];

export interface TableIndex {
  name: string;
  columns: string[];
  collation?: string;
}

export interface ModuleTableOptions {
  /** Fields that hold several files. Only the module's first one is stored. */
  attachmentFields?: string[];
}

/** The field with a record's list of files, and the link through which forms change it. */
export interface AttachmentList {
  field: string;
  link?: string;
}

/** The table for the records of one module: its columns, and the conversion between rows and records. */
export class ModuleTable {
  readonly name: string;
  readonly definition: ModuleMetadata;
  /** The stored fields. */
  readonly fields: FieldDefinition[];
  readonly columns: string[];
  readonly attachments?: AttachmentList;
  readonly #fields: Map<string, FieldDefinition>;
  readonly #emptyRow: SqlRow;
  /** Replaces the whole row with the same id. */
  readonly #sqlCreate: string;

  constructor(name: string, definition: ModuleMetadata, options: ModuleTableOptions = {}) {
    this.name = name;
    this.definition = definition;
    this.attachments = findAttachments(definition, options);
    this.fields = [...basicOfflineFields, ...listStoredFields(definition, this.attachments?.field)];
    this.columns = [...Object.keys(DEVICE_COLUMNS), ...this.fields.map((field) => field.name)];
    this.#fields = new Map(this.fields.map((field) => [field.name, field]));
    this.#emptyRow = Object.fromEntries(this.columns.map((column) => [column, null]));
    this.#sqlCreate = `REPLACE INTO ${ident(name)} (${idents(this.columns)}) VALUES (${marks(this.columns)})`;
  }

  hasColumn(name: string): boolean {
    return this.#fields.has(name) || Object.hasOwn(DEVICE_COLUMNS, name);
  }

  field(name: string): FieldDefinition | undefined {
    return name === 'id' ? { name, type: 'id' } : this.#fields.get(name);
  }

  /** Each column with its declaration. */
  declarations(): [column: string, declaration: string][] {
    return [
      ...Object.entries(DEVICE_COLUMNS),
      ...this.fields.map(({ name, type }): [string, string] => [name, getSqlTypeByMetaType(type)]),
    ];
  }

  /** Indexes for the usual sort orders and for the search fields. */
  indexes(searchFields: FieldDefinition[]): TableIndex[] {
    const usual = USUAL_INDEXES.filter((columns) => columns.every((column) => this.hasColumn(column)));
    const searched = searchFields.map(({ name, type }) => {
      const isText = getSqlTypeByMetaType(type) === DEFAULT_TEXT_COLUMN_TYPE;
      return this.index([name], isText ? 'COLLATE NOCASE' : undefined);
    });
    return [...usual.map((columns) => this.index(columns)), ...searched];
  }

  index(columns: string[], collation?: string): TableIndex {
    return { name: `${this.name}_${columns.join('_')}_IDX`, columns, collation };
  }

  /** Merges the values into the stored row, or into a new one. Ignores values without a column. */
  toRow(values: Attributes, stored: SqlRow = this.#emptyRow): SqlRow {
    const row = { ...stored };
    for (const [name, value] of Object.entries(values)) {
      const column = this.toColumn(name, value);
      if (column !== undefined) row[name] = column;
    }
    row._deleted ??= 0;
    row._is_whole ??= 0;
    for (const name of NAME_LISTS) row[name] ??= '[]';
    return row;
  }

  /**
   * Converts a value to its column's value. Returns undefined if there is no such column, or if the value must not be
   * stored.
   */
  toColumn(name: string, value: unknown): SqlValue | undefined {
    const field = this.#fields.get(name);
    if (field) return toColumnValue(field, value);
    if (name === 'id') return String(value);
    if (name === '_client_date_modified') return value ? toTimestamp(value) : null;
    if (name === '_deleted' || name === '_is_whole') return Number(value) === 1 ? 1 : 0;
    if (name === '_acl') return toAclText(value);
    return NAME_LISTS.includes(name) ? JSON.stringify(value ?? []) : undefined;
  }

  /** Converts columns to the values that the server gets. */
  toValues(columns: SqlRow): Attributes {
    return mapValues(columns, (stored, name) => this.toValue(name, stored));
  }

  toValue(name: string, stored: SqlValue, restoresFlags = true): unknown {
    const field = this.#fields.get(name);
    return field ? toFieldValue(field, stored, restoresFlags) : stored;
  }

  /** Converts a row to a record. Flags only become booleans in records that are read one by one. */
  toRecord<Row extends SqlRow>(
    row: Row,
    restoresFlags = false,
  ): Attributes & { id: string; _module: string } {
    const record: Attributes = {};
    for (const [name, stored] of Object.entries(row)) {
      const value = this.toValue(name, stored, restoresFlags);
      if (value !== undefined) record[name] = value;
    }
    delete record._server_totals;
    for (const name of NAME_LISTS) record[name] = readNames(row, name);
    // The column is empty if the record has no rights of its own. These replace those that a screen may still have.
    if ('_acl' in row) record._acl = parseJson(row._acl) ?? { fields: {} };
    return { ...record, id: String(row.id), _module: this.name };
  }

  /** Writes a new row, or only the columns that have changed, because updating indexes takes time. */
  write(row: SqlRow, stored?: SqlRow): SqlStatement[] {
    const toStored = (column: string) => row[column] ?? null;
    if (!stored) return [{ sql: this.#sqlCreate, params: this.columns.map(toStored) }];
    const changed = this.columns.filter((column) => toStored(column) !== (stored[column] ?? null));
    if (!changed.length) return [];
    const changes = changed.map((column) => `${ident(column)} = ?`).join(', ');
    const sql = `UPDATE ${ident(this.name)} SET ${changes} WHERE "id" = ?`;
    return [{ sql, params: [...changed.map(toStored), toStored('id')] }];
  }

  /** The rows of the given records, including deleted ones. */
  select(ids: string[]): SqlStatement[] {
    return forIds(ids, (some) => ({
      sql: `SELECT ${idents(this.columns)} FROM ${ident(this.name)} WHERE id IN (${marks(some)})`,
      params: some,
    }));
  }

  delete(ids: string[]): SqlStatement[] {
    return forIds(ids, (some) => ({
      sql: `DELETE FROM ${ident(this.name)} WHERE id IN (${marks(some)})`,
      params: some,
    }));
  }
}

function findAttachments(
  { fields = {} }: ModuleMetadata,
  { attachmentFields = [] }: ModuleTableOptions,
): AttachmentList | undefined {
  const field = fields[attachmentFields.find((name) => fields[name]) ?? ''];
  if (!field) return undefined;
  const link = field.type === 'collection' ? (getLinkNames(field.links)[0] ?? 'attachments') : undefined;
  return { field: field.name, link };
}

function listStoredFields({ fields = {} }: ModuleMetadata, attachmentField?: string): FieldDefinition[] {
  const definitions = Object.values(fields).filter((field) => typeof field === 'object');
  // These fields show a column of the relationship, which is stored with the link and not with the record.
  const ofLinks = definitions
    .filter(({ link_type }) => link_type === 'relationship_info')
    .flatMap(({ relationship_fields = {} }) =>
      Object.entries(relationship_fields).flatMap(([column, field]) => (column === 'id' ? [] : field)),
    );
  const others = ['id', ...BASIC_NAMES, ...ofLinks];
  const stored = definitions.filter(
    ({ name, type }) =>
      name &&
      type !== 'link' &&
      (type !== 'collection' || name === attachmentField) &&
      !others.includes(name),
  );
  // Filters and lists use the main address, but some servers don't define a field for it.
  const lacksMainAddress = fields.email?.type === 'email' && !fields.email1;
  return lacksMainAddress ? [...stored, { name: 'email1', type: 'varchar' }] : stored;
}
