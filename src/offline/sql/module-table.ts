import { mapValues } from 'lodash-es';
import type { FieldDefinition, ModuleMetadata } from '../../framework/metadata/metadata-types';
import { getLinkNames } from '../../framework/records/link-names';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow, SqlStatement, SqlValue } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType } from './column-types';
import { parseJson, readNames, toAclText, toColumnValue, toFieldValue, toTimestamp } from './column-values';
import { isFolded, toFolded } from './folded-text';
import { type Condition, forIds, ident, idents, marks } from './statement';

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

/** A text that comes after all others. */
const LAST = 'char(65535)';

/** The column for the folded form of a field's text. */
const toFoldedColumn = (name: string) => `_folded_${name}`;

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
  /** What is indexed instead of the columns themselves. */
  expressions?: string[];
}

export interface ModuleTableOptions {
  /** Fields that hold several files. Only the module's first one is stored. */
  attachmentFields?: string[];
  /** False if the table lacks the columns for folded texts, because the phone is full. */
  isFolded?: boolean;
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
  /** The columns that hold the record. */
  readonly columns: string[];
  readonly attachments?: AttachmentList;
  /** The columns by which records are sorted when a list is sorted by name: for people, the last name and the first name. */
  readonly nameOrder: string[];
  /** The fields whose texts have a folded form in another column. */
  readonly #folded: string[];
  readonly #fields: Map<string, FieldDefinition>;
  readonly #emptyRow: SqlRow;

  constructor(name: string, definition: ModuleMetadata, options: ModuleTableOptions = {}) {
    this.name = name;
    this.definition = definition;
    this.attachments = findAttachments(definition, options);
    this.fields = [...basicOfflineFields, ...listStoredFields(definition, this.attachments?.field)];
    this.columns = [...Object.keys(DEVICE_COLUMNS), ...this.fields.map((field) => field.name)];
    this.#fields = new Map(this.fields.map((field) => [field.name, field]));
    const folded = this.fields.filter((field) => isFolded(field, definition)).map((field) => field.name);
    this.#folded = options.isFolded === false ? [] : folded;
    const { sort_on, sort_on2 }: Partial<FieldDefinition> = this.#fields.get('name') ?? {};
    const parts = [sort_on, sort_on2].filter((part) => typeof part === 'string' && this.#fields.has(part));
    this.nameOrder = parts.length ? parts.map(String) : ['name'];
    this.#emptyRow = Object.fromEntries(this.columns.map((column) => [column, null]));
  }

  hasColumn(name: string): boolean {
    return this.#fields.has(name) || Object.hasOwn(DEVICE_COLUMNS, name);
  }

  field(name: string): FieldDefinition | undefined {
    return name === 'id' ? { name, type: 'id' } : this.#fields.get(name);
  }

  /** All columns that tell the value of a field. Whoever empties one has to empty them all. */
  columnsOf(name: string): string[] {
    return this.#folded.includes(name) ? [name, toFoldedColumn(name)] : [name];
  }

  /** The text of a field as searches, filters and sort orders compare it, with `COLLATE NOCASE`. Never null. */
  comparable(name: string, table = 'd.'): string {
    const [own = '', folded] = this.columnsOf(name).map((column) => `${table}${ident(column)}`);
    // Like on the server, people without a last name come last.
    const isLastName = this.nameOrder.length > 1 && this.nameOrder[0] === name;
    const forms = isLastName ? [`NULLIF(${own}, '')`, LAST] : [own, "''"];
    return `COALESCE(${[folded, ...forms].filter(Boolean).join(', ')})`;
  }

  /** A person's last name and first name, to compare it like `comparable`. */
  reversedName(): string {
    const parts = this.nameOrder.map((name) => `REPLACE(${this.comparable(name)}, ${LAST}, '')`);
    return `TRIM(${parts.join(" || ' ' || ")})`;
  }

  /** Each column with its declaration. */
  declarations(): [column: string, declaration: string][] {
    return [
      ...Object.entries(DEVICE_COLUMNS),
      ...this.fields.map(({ name, type }): [string, string] => [name, getSqlTypeByMetaType(type)]),
      ...this.#folded.map((name): [string, string] => [toFoldedColumn(name), 'TEXT']),
    ];
  }

  /** Indexes for the usual sort orders and for the search fields. */
  indexes(searchFields: FieldDefinition[]): TableIndex[] {
    const usual = USUAL_INDEXES.filter((columns) => columns.every((column) => this.hasColumn(column)));
    const searched = searchFields.map(({ name, type }): TableIndex => {
      const isText = getSqlTypeByMetaType(type) === DEFAULT_TEXT_COLUMN_TYPE;
      if (!isText) return this.index([name]);
      // The order of most lists is by name, and then by id.
      const isName = name === this.nameOrder[0];
      const keys = (isName ? this.nameOrder : [name]).map((column) => this.comparable(column, ''));
      const expressions = isName ? [...keys, ident('id')] : keys;
      return { ...this.index(['sorted', name], 'COLLATE NOCASE'), expressions };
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
    if (!stored) return [this.#replace(row)];
    const changed = this.columns.filter((column) => (row[column] ?? null) !== (stored[column] ?? null));
    if (!changed.length) return [];
    const changes = changed.flatMap((column) => this.set(column, row[column] ?? null));
    const sql = `UPDATE ${ident(this.name)} SET ${changes.map((change) => change.sql).join(', ')} WHERE "id" = ?`;
    return [{ sql, params: [...changes.flatMap(({ params }) => params), row.id ?? null] }];
  }

  /** Phones limit the number of values in a statement, and few texts need a folded form. */
  #replace(row: SqlRow): SqlStatement {
    const folded = this.#folded.filter((name) => toFolded(row[name]) !== null);
    const columns = [...this.columns, ...folded.map(toFoldedColumn)];
    const params = [
      ...this.columns.map((column) => row[column] ?? null),
      ...folded.map((name) => toFolded(row[name])),
    ];
    return {
      sql: `REPLACE INTO ${ident(this.name)} (${idents(columns)}) VALUES (${marks(columns)})`,
      params,
    };
  }

  /** Assigns a value to all columns of a field, for an update. */
  set(name: string, value: SqlValue): Condition[] {
    const [own = name, ...others] = this.columnsOf(name);
    return [
      { sql: `${ident(own)} = ?`, params: [value] },
      ...others.map((column) => ({ sql: `${ident(column)} = ?`, params: [toFolded(value)] })),
    ];
  }

  /** Some rows after the one with the given id, with their texts and the folded forms. */
  selectTexts(after: string, limit: number): SqlStatement {
    const columns = ['id', ...this.#folded.flatMap((name) => this.columnsOf(name))];
    const sql = `SELECT ${idents(columns)} FROM ${ident(this.name)} WHERE "id" > ? ORDER BY "id" LIMIT ?`;
    return { sql, params: [after, limit] };
  }

  /** Corrects the folded forms of a row from `selectTexts`. */
  foldTexts(row: SqlRow): SqlStatement[] {
    const outdated = this.#folded.filter((name) => row[toFoldedColumn(name)] !== toFolded(row[name]));
    if (!outdated.length) return [];
    const changes = outdated.map((name) => `${ident(toFoldedColumn(name))} = ?`).join(', ');
    const params = [...outdated.map((name) => toFolded(row[name])), row.id ?? null];
    return [{ sql: `UPDATE ${ident(this.name)} SET ${changes} WHERE "id" = ?`, params }];
  }

  /** The rows of the given records, including deleted ones. */
  select(ids: string[]): SqlStatement[] {
    return forIds(ids, (some) => ({
      sql: `SELECT ${idents(this.columns)} FROM ${ident(this.name)} WHERE id IN (${marks(some)})`,
      params: some,
    }));
  }

  /** Which of the given records are stored. */
  selectIds(ids: string[]): SqlStatement[] {
    return forIds(ids, (some) => ({
      sql: `SELECT id FROM ${ident(this.name)} WHERE id IN (${marks(some)})`,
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
