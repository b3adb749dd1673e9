/*
 * Answers reads of records from the device's database. A public method turns its request into
 * statements, reads them through the session and passes the rows to toRecords, which adds the
 * names of awaited results. Collection fields take a second path: #prepareRead builds a statement
 * for each link, #toCollection merges the answers, and #fill puts them into the records.
 * Statements and answers are matched by position alone, so the order of modules, reads and links
 * has to stay the same between building and reading.
 */
import { flatten, groupBy, keyBy, map } from 'lodash-es';
import { app } from '../../../framework/app';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { getTimestamp } from '../../../framework/utils';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { convertReadRecordsFilter, isFilterSupported } from '../../sql/filter';
import { fold } from '../../sql/folded-text';
import { buildSqlSelectMany, buildSqlSelectManyRelated, listSortColumns } from '../../sql/list-statements';
import { NO_LIMIT } from '../../sql/statement';
import { findRecents, readLastViewed, updateLastViewed } from '../../sql/view-statements';
import type { LinkPath, RecordListParameters, StoredRecord, StoredRecords } from '../offline-storage';
import type { StorageSession } from '../storage-session';
import { hideDeletedFiles } from './attachments';
import { findAwaitedResults } from './awaited-results';
import { type CollectionField, getCollectionFields } from './collection-fields';
import { mayFind } from './readable';
import { lockTotals } from './total-rights';

/** Modules whose collections contain records with collections of their own, which are shown together. */
const DEEP_MODULES = ['Quotes'];

type Page = Parameters<StoredRecords['listCollection']>[3];

/** How to read a collection field of one record: with a statement for each link. */
interface CollectionRead extends CollectionField {
  ownerId: string;
  limit: number;
  /**
   * In the order of links, which here are only those still to be read, so that an answer's index
   * finds its link.
   */
  statements: SqlStatement[];
}

/**
 * Public methods that read or write start a task with run() of the session. The private ones and
 * complete() call the session directly and have to be used within such a task.
 */
export class SqlStoredRecords implements StoredRecords {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  isKept(module: string, link?: string): boolean {
    const { model } = this.#session;
    return model.table(module) !== undefined && (!link || model.link(module, link) !== undefined);
  }

  getCollectionLinks(module: string, name: string): string[] {
    const collection = getCollectionFields(this.#session.model, module).find(
      ({ field }) => field.name === name,
    );
    return collection?.links.map((link) => link.name) ?? [];
  }

  getSearchFields(module: string): string[] {
    return this.#session.model.searchFields(module).map(({ name }) => name);
  }

  /**
   * Names with a leading underscore are left out, and a collection field appears only in the
   * second list, even if the table has a field of that name.
   */
  getStoredFields(module: string): { fields: string[]; collectionFields: string[] } {
    const fields = this.#session.table(module).fields.map(({ name }) => name);
    const collections = getCollectionFields(this.#session.model, module).map(({ field }) => field.name);
    return {
      fields: fields.filter((name) => !name.startsWith('_') && !collections.includes(name)),
      collectionFields: collections,
    };
  }

  read(module: string, id: string): Promise<StoredRecord | undefined> {
    return this.#session.run(async () =>
      this.#readWhole(module, id, this.#session.table(module).select([id])),
    );
  }

  /**
   * The row is selected through the link, while the collection fields are prepared from relatedId
   * alone. If the select finds nothing, their answers are dropped and the result is undefined.
   */
  readRelated(path: LinkPath, relatedId: string): Promise<StoredRecord | undefined> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const subject = this.#session.subject(link.relatedModule);
      const select = buildSqlSelectManyRelated(subject, link, path.id, { max_num: 1 }, relatedId);
      return this.#readWhole(link.relatedModule, relatedId, [select]);
    });
  }

  list(module: string, parameters: RecordListParameters): Promise<StoredRecord[]> {
    return this.#session.run(async () => {
      const subject = this.#session.subject(module);
      const [rows = []] = await this.#session.read([buildSqlSelectMany(subject, parameters)]);
      return this.#withCollections(await toRecords(this.#session, module, rows), parameters);
    });
  }

  listRelated(path: LinkPath, parameters: RecordListParameters): Promise<StoredRecord[]> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const subject = this.#session.subject(link.relatedModule);
      const select = buildSqlSelectManyRelated(subject, link, path.id, parameters);
      const [rows = []] = await this.#session.read([select]);
      return this.#withCollections(await toRecords(this.#session, link.relatedModule, rows), parameters);
    });
  }

  listCollection(module: string, id: string, name: string, page?: Page): Promise<StoredRecord[]> {
    return this.#session.run(async () => {
      const fields = getCollectionFields(this.#session.model, module);
      const collection = fields.find(({ field }) => field.name === name);
      if (!collection) return [];
      const read = this.#prepareRead(collection, id, page);
      return this.#toCollection(read, await this.#session.read(read.statements));
    });
  }

  search(modules: string[], parameters: RecordListParameters): Promise<StoredRecord[]> {
    const kept = modules.filter((module) => this.#session.model.table(module) && mayFind(module));
    const { maxQueryResult, offline } = app.config;
    // If several modules are asked for, the caller's offset and limit are replaced and each module
    // gives its first matches, even if only one is left in kept. With one module, the caller's
    // offset stays in effect.
    const page =
      modules.length > 1
        ? { offset: 0, max_num: offline.maxMixedCollectionQueryResult }
        : { max_num: parameters.max_num ?? maxQueryResult };
    return this.#session.run(async () => {
      const selects = kept.map((module) =>
        buildSqlSelectMany(this.#session.subject(module), { ...parameters, ...page }),
      );
      const answers = await this.#session.read(selects);
      return this.#toRecords(kept, answers);
    });
  }

  /**
   * The last in the order of ids, whatever order the database answers in: of a, b and c with only
   * a and b stored, b is found.
   */
  findLast(module: string, ids: string[]): Promise<string | undefined> {
    return this.#session.run(async () => {
      const found = await this.#session.read(this.#session.table(module).selectIds(ids));
      const known = new Set(found.flat().map((row) => readText(row, 'id')));
      return ids.findLast((id) => known.has(id));
    });
  }

  readRecordsByIds(module: string, ids: string[]): Promise<StoredRecord[]> {
    return this.#session.run(async () => {
      const answers = await this.#session.read(this.#session.table(module).select(ids));
      return toRecords(this.#session, module, answers.flat());
    });
  }

  checkFilter(module: string, parameters: RecordListParameters): { isSupported: boolean; fields: string[] } {
    const table = this.#session.model.table(module);
    if (!table) return { isSupported: false, fields: [] };
    const subject = this.#session.subject(module);
    const filtered = convertReadRecordsFilter(subject, parameters)?.fields ?? [];
    // The underscore counts as part of a word, so name:asc matches but last_name:asc doesn't.
    // Sorting by name then also depends on the fields in nameOrder.
    const ordered = /\bname\b/.test(parameters.order_by ?? '') ? table.nameOrder : [];
    return { isSupported: isFilterSupported(subject, parameters), fields: [...filtered, ...ordered] };
  }

  getDecidingFields(module: string, parameters: RecordListParameters): string[] {
    const table = this.#session.model.table(module);
    if (!table) return [];
    const { fields } = this.checkFilter(module, parameters);
    const { q, order_by } = parameters;
    // Search results have the server's order.
    const others = q ? this.getSearchFields(module) : map(listSortColumns(table, order_by), 'column');
    return [...fields, ...others];
  }

  /** First finds out which records these are, because reading the last ones of each module takes longer. */
  readRecents(modules: string[], limit: number): Promise<StoredRecord[]> {
    return this.#session.run(async () => {
      const tables = modules.flatMap((module) => this.#session.model.table(module) ?? []);
      if (!tables.length) return [];
      const [views = []] = await this.#session.read([findRecents(tables, limit)]);
      const idOf = (view: SqlRow) => readText(view, 'bean_id');
      // map and Object.keys go through the groups in the same order, so each module gets its own
      // answer. Grouping loses the order of the views, which the pass over views at the end
      // restores.
      const byModule = groupBy(views, 'bean_module');
      const selects = map(byModule, (own, module) => this.#session.table(module).select(own.map(idOf)));
      const answers = await this.#session.readGroups(...selects);
      const records = keyBy(await this.#toRecords(Object.keys(byModule), answers.map(flatten)), 'id');
      return views.flatMap((view) => {
        const record = records[idOf(view)];
        return record ? { ...record, _last_viewed_date: readText(view, 'date_last_viewed') } : [];
      });
    });
  }

  readLastViewed(ids: string[]): Promise<Map<string, string>> {
    return this.#session.run(async () => {
      const rows = (await this.#session.read(readLastViewed(ids))).flat();
      return new Map(rows.map((row) => [readText(row, 'bean_id'), readText(row, 'date_last_viewed')]));
    });
  }

  updateLastViewed(views: { module: string; id: string; time?: string }[]): Promise<void> {
    return this.#session.run(async () => {
      // The current time is only a default, because the view's own time is spread after it.
      await this.#session.write(updateLastViewed(views.map((view) => ({ time: getTimestamp(), ...view }))));
    });
  }

  /** The records of several modules, with an answer for each. */
  async #toRecords(modules: string[], answers: SqlRow[][]): Promise<StoredRecord[]> {
    const records = modules.map((module, index) => toRecords(this.#session, module, answers[index]));
    return (await Promise.all(records)).flat();
  }

  /** Reads the record together with its collection fields, because the database takes a moment for each call. */
  async #readWhole(module: string, id: string, select: SqlStatement[]): Promise<StoredRecord | undefined> {
    // The collection reads need only the id and the module, so they can go out in the same call as
    // the record itself.
    const reads = this.#prepareReads({ id, _module: module });
    // The first group belongs to select and the others to reads, in order. select can have several
    // statements, so the rows are flattened and the first one that isn't deleted is taken.
    const [rows = [], ...answers] = await this.#session.readGroups(select, ...map(reads, 'statements'));
    const row = rows.flat().find(({ _deleted }) => !_deleted);
    const record = row && (await this.#toWhole(module, row, reads, answers));
    // This is the only place in the class that locks totals. Lists and complete() don't do it.
    return record && lockTotals(this.#session, record);
  }

  /** A single record is returned with all of its collection fields. For a task that has read its row. */
  async complete(module: string, row: SqlRow): Promise<StoredRecord | undefined> {
    const reads = this.#prepareReads({ id: readText(row, 'id'), _module: module });
    return this.#toWhole(module, row, reads, await this.#session.readGroups(...map(reads, 'statements')));
  }

  async #toWhole(
    module: string,
    row: SqlRow,
    reads: CollectionRead[],
    answers: SqlRow[][][],
  ): Promise<StoredRecord | undefined> {
    const [record] = await toRecords(this.#session, module, [row], true);
    if (!record) return undefined;
    let parts = await this.#fill([record], reads, answers);
    // Goes down one level with each round, such as from a quote to its bundles and then to their
    // items, reading each level together. The parts are the same objects that the record's lists
    // hold, so what is added to them appears inside the record. The loop ends when a level
    // contains nothing.
    if (DEEP_MODULES.includes(module)) while (parts.length) parts = await this.#addCollections(parts);
    return record;
  }

  async #withCollections(
    records: StoredRecord[],
    { collectionFields = [] }: RecordListParameters,
  ): Promise<StoredRecord[]> {
    // The collection fields are added to these same objects. The contained records that
    // #addCollections returns aren't needed, since lists show only one level.
    if (collectionFields.length) await this.#addCollections(records, collectionFields);
    return records;
  }

  /** Reads the collection fields with these names, or all, and adds them to the records. Returns what they contain. */
  async #addCollections(records: StoredRecord[], names?: string[]): Promise<StoredRecord[]> {
    const reads = records.flatMap((record) => this.#prepareReads(record, names));
    return this.#fill(records, reads, await this.#session.readGroups(...map(reads, 'statements')));
  }

  async #fill(
    records: StoredRecord[],
    reads: CollectionRead[],
    answers: SqlRow[][][],
  ): Promise<StoredRecord[]> {
    const owners = keyBy(records, 'id');
    const parts: StoredRecord[] = [];
    for (const [index, read] of reads.entries()) {
      const found = await this.#toCollection(read, answers[index]);
      const owner = owners[read.ownerId];
      const { name } = read.field;
      // An empty result can also mean that the records aren't on the device. Only if the field is
      // in _known_lists is it given as empty and complete, with -1 as the next offset; otherwise
      // it stays unset.
      if (owner && found.length) owner[name] = found;
      else if (owner?._known_lists?.includes(name)) owner[name] = { records: [], next_offset: -1 };
      parts.push(...found);
    }
    return parts;
  }

  #prepareReads({ id, _module }: Pick<StoredRecord, 'id' | '_module'>, names?: string[]): CollectionRead[] {
    const collections = getCollectionFields(this.#session.model, _module);
    const wanted = collections.filter(({ field }) => !names || names.includes(field.name));
    return wanted.map((collection) => this.#prepareRead(collection, id));
  }

  #prepareRead({ field, links }: CollectionField, ownerId: string, page: Page = {}): CollectionRead {
    const { offset = {}, max_num: limit = NO_LIMIT } = page;
    // An offset of -1 marks a link that has been read to its end. With { a: 20, b: -1 } link a is
    // read from 20 and b is skipped, and a link that isn't named starts at 0.
    const open = links.filter(({ name }) => offset[name] !== -1);
    const statements = open.map((link) =>
      buildSqlSelectManyRelated(this.#session.subject(link.relatedModule), link, ownerId, {
        offset: offset[link.name] ?? 0,
        max_num: limit,
        order_by: getOrder(field),
        // Several comments can be from the same second.
        isAsReceived: true,
      }),
    );
    // links has to be the filtered list, or the answers would be assigned to the wrong links.
    return { ownerId, field, links: open, limit, statements };
  }

  /** The records of all links, sorted together. */
  async #toCollection(
    { field, links, limit }: CollectionRead,
    answers: SqlRow[][] = [],
  ): Promise<StoredRecord[]> {
    const records: StoredRecord[] = [];
    for (const [index, { name, relatedModule }] of links.entries()) {
      const found = await toRecords(this.#session, relatedModule, answers[index]);
      records.push(...found.map((record) => ({ ...record, _link: name })));
    }
    // An order such as name:asc is split into key and direction. A name alone sorts descending.
    const [key = '', direction = 'desc'] = getOrder(field).split(':');
    const sign = direction.toLowerCase() === 'asc' ? 1 : -1;
    const sorted = records.sort((a, b) => sign * compareKeys(this.#sortKey(a, key), this.#sortKey(b, key)));
    // Each link was read up to the limit, because the whole page could come from one of them: with
    // a limit of 20, two links can give 40 records, of which the first 20 stay.
    return sorted.slice(0, limit === NO_LIMIT ? undefined : limit);
  }

  /**
   * The records can come from different modules, so each is looked up in its own table. If the
   * field has a sort_on, the value of that field counts, then the field's own, then an empty text.
   */
  #sortKey(record: StoredRecord, name: string): unknown {
    const sortOn = String(this.#session.table(record._module).field(name)?.sort_on ?? name);
    return record[sortOn] ?? record[name] ?? '';
  }
}

function getOrder({ order_by }: FieldDefinition): string {
  return String(order_by || 'date_entered:asc');
}

/**
 * Two numbers compare by value, so 9 comes before 10. Anything else compares as folded text, where
 * 10 would come before 9.
 */
function compareKeys(a: unknown, b: unknown): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b;
  const [first = '', second = ''] = [a, b].map((key) => fold(String(key)));
  return first === second ? 0 : first < second ? -1 : 1;
}

/** Converts rows to records as the user sees them. */
export async function toRecords(
  session: StorageSession,
  module: string,
  rows: SqlRow[] = [],
  restoresFlags = false,
): Promise<StoredRecord[]> {
  const table = session.model.table(module);
  if (!table) return [];
  const awaited = await findAwaitedResults(session, table, rows);
  // _awaited_fields is undefined for a record that awaits nothing.
  return (await hideDeletedFiles(session, table, rows)).map((row) => ({
    ...table.toRecord(row, restoresFlags),
    _awaited_fields: awaited.get(readText(row, 'id')),
  }));
}

/** A link that the device stores. Asking for any other link is an error of the caller. */
export function findLink({ model }: StorageSession, { module, link }: Pick<LinkPath, 'module' | 'link'>) {
  const found = model.link(module, link);
  if (!found) throw new Error(`The link ${link} of ${module} is not kept on the device`);
  return found;
}
