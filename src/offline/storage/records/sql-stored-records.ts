import { flatten, groupBy, keyBy, map } from 'lodash-es';
import { app } from '../../../framework/app';
import { getTimestamp } from '../../../framework/utils';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { convertReadRecordsFilter, isFilterSupported } from '../../sql/filter';
import { fold } from '../../sql/folded-text';
import { buildSqlSelectMany, buildSqlSelectManyRelated, listSortColumns } from '../../sql/list-statements';
import { NO_LIMIT } from '../../sql/statement';
import { findRecents, readLastViewed, updateLastViewed } from '../../sql/view-statements';
import type { LinkPath, RecordListParameters, StoredRecord, StoredRecords } from '../offline-storage';
import type { StorageSession } from '../storage-session';
import { hideDeletedFiles } from './attachments';
import { type CollectionField, getCollectionFields } from './collection-fields';
import { mayFind } from './readable';
import { lockTotals } from './total-rights';

/** Modules whose collections contain records with collections of their own, which are shown together. */
const DEEP_MODULES = ['Quotes'];

type Page = Parameters<StoredRecords['listCollection']>[3];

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

  getStoredFields(module: string): { fields: string[]; collectionFields: string[] } {
    const fields = this.#session.table(module).fields.map(({ name }) => name);
    const collections = getCollectionFields(this.#session.model, module).map(({ field }) => field.name);
    return {
      fields: fields.filter((name) => !name.startsWith('_') && !collections.includes(name)),
      collectionFields: collections,
    };
  }

  read(module: string, id: string): Promise<StoredRecord | undefined> {
    return this.#session.run(async () => {
      const [rows = []] = await this.#session.read(this.#session.table(module).select([id]));
      const [row] = rows.filter(({ _deleted }) => !_deleted);
      return row && this.#readWhole(module, row);
    });
  }

  readRelated(path: LinkPath, relatedId: string): Promise<StoredRecord | undefined> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const subject = this.#session.subject(link.relatedModule);
      const select = buildSqlSelectManyRelated(subject, link, path.id, { max_num: 1 }, relatedId);
      const [[row] = []] = await this.#session.read([select]);
      return row && this.#readWhole(link.relatedModule, row);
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
      return collection ? this.#readCollection(collection, id, page) : [];
    });
  }

  search(modules: string[], parameters: RecordListParameters): Promise<StoredRecord[]> {
    const kept = modules.filter((module) => this.#session.model.table(module) && mayFind(module));
    const { maxQueryResult, offline } = app.config;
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
      await this.#session.write(updateLastViewed(views.map((view) => ({ time: getTimestamp(), ...view }))));
    });
  }

  /** The records of several modules, with an answer for each. */
  async #toRecords(modules: string[], answers: SqlRow[][]): Promise<StoredRecord[]> {
    const records = modules.map((module, index) => toRecords(this.#session, module, answers[index]));
    return (await Promise.all(records)).flat();
  }

  async #readWhole(module: string, row: SqlRow): Promise<StoredRecord | undefined> {
    const record = await this.complete(module, row);
    return record && lockTotals(this.#session, record);
  }

  /** A single record is returned with all of its collection fields. For a task that has read its row. */
  async complete(module: string, row: SqlRow): Promise<StoredRecord | undefined> {
    const [record] = await toRecords(this.#session, module, [row], true);
    if (!record) return undefined;
    for (const collection of getCollectionFields(this.#session.model, module)) {
      await this.#fill(record, collection, DEEP_MODULES.includes(module));
    }
    return record;
  }

  async #withCollections(
    records: StoredRecord[],
    { collectionFields = [] }: RecordListParameters,
  ): Promise<StoredRecord[]> {
    if (!collectionFields.length) return records;
    for (const record of records) {
      const collections = getCollectionFields(this.#session.model, record._module);
      for (const collection of collections) {
        if (collectionFields.includes(collection.field.name)) await this.#fill(record, collection);
      }
    }
    return records;
  }

  async #fill(record: StoredRecord, collection: CollectionField, isDeep = false): Promise<void> {
    const found = await this.#readCollection(collection, record.id);
    const { name } = collection.field;
    if (found.length) record[name] = found;
    else if (record._known_lists?.includes(name)) record[name] = { records: [], next_offset: -1 };
    if (!isDeep) return;
    // A quote can have hundreds of items, so don't wait for each.
    const fillAll = (inner: StoredRecord) =>
      getCollectionFields(this.#session.model, inner._module).map((field) => this.#fill(inner, field, true));
    await Promise.all(found.flatMap(fillAll));
  }

  /** The records of all links, sorted together. */
  async #readCollection(
    { field, links }: CollectionField,
    id: string,
    page: Page = {},
  ): Promise<StoredRecord[]> {
    const { offset = {}, max_num = NO_LIMIT } = page;
    const orderText = String(field.order_by || 'date_entered:asc');
    const open = links.filter(({ name }) => offset[name] !== -1);
    const selects = open.map((link) =>
      buildSqlSelectManyRelated(this.#session.subject(link.relatedModule), link, id, {
        offset: offset[link.name] ?? 0,
        max_num,
        order_by: orderText,
        // Several comments can be from the same second.
        isAsReceived: true,
      }),
    );
    const answers = await this.#session.read(selects);
    const records: StoredRecord[] = [];
    for (const [index, { name, relatedModule }] of open.entries()) {
      const found = await toRecords(this.#session, relatedModule, answers[index]);
      records.push(...found.map((record) => ({ ...record, _link: name })));
    }
    const [key = '', direction = 'desc'] = orderText.split(':');
    const sign = direction.toLowerCase() === 'asc' ? 1 : -1;
    const sorted = records.sort((a, b) => sign * compareKeys(this.#sortKey(a, key), this.#sortKey(b, key)));
    return sorted.slice(0, max_num === NO_LIMIT ? undefined : max_num);
  }

  #sortKey(record: StoredRecord, name: string): unknown {
    const sortOn = String(this.#session.table(record._module).field(name)?.sort_on ?? name);
    return record[sortOn] ?? record[name] ?? '';
  }
}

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
  return (await hideDeletedFiles(session, table, rows)).map((row) => table.toRecord(row, restoresFlags));
}

/** A link that the device stores. Asking for any other link is an error of the caller. */
export function findLink({ model }: StorageSession, { module, link }: Pick<LinkPath, 'module' | 'link'>) {
  const found = model.link(module, link);
  if (!found) throw new Error(`The link ${link} of ${module} is not kept on the device`);
  return found;
}
