import type { Attributes } from '../../framework/records/model';
import { isDocument, OWNERS } from '../../framework/records/parts';
import { generateUUID } from '../../framework/utils';
import type { SqlStatement } from '../../plugins/platform-calls';
import { buildSqlReplaceRelationship } from '../sql/link-statements';
import type { Link } from '../sql/links';
import { buildSqlSelectManyRelated } from '../sql/list-statements';
import { isForSeries, type RecordReference, SyncActions } from '../sql/log-row';
import { LocalWrite, type WriteOptions } from './changes/local-write';
import { rollbackTransaction } from './changes/rollback-transaction';
import { keepTotals } from './changes/totals';
import { announceUpdate } from './log/storage-events';
import { WaitingChanges } from './log/waiting-changes';
import type { LinkedRecords, LinkPath, LocalChanges, StoredRecord, UpdateOptions } from './offline-storage';
import { findTop, listTops } from './records/owners';
import { findLink, toRecords } from './records/sql-stored-records';
import type { StorageSession } from './storage-session';

export class SqlLocalChanges implements LocalChanges {
  readonly #session: StorageSession;
  readonly #options: WriteOptions;

  constructor(session: StorageSession, options: WriteOptions = {}) {
    this.#session = session;
    this.#options = options;
  }

  create(module: string, values: Attributes): Promise<StoredRecord> {
    const record = { ...values, id: values.id ?? generateUUID() };
    return this.#writeRecord(module, record, (write) => write.create(module, record), { isNew: true });
  }

  update(
    module: string,
    values: Attributes & { id: string },
    options?: UpdateOptions,
  ): Promise<StoredRecord> {
    return this.#writeRecord(module, values, async (write) => {
      await write.update(module, values, options);
      return values.id;
    });
  }

  delete(module: string, id: string, { isForSeries: isOfAll = false } = {}): Promise<{ id: string }> {
    return this.#run(module, { id }, async () => {
      const waiting = await WaitingChanges.of(this.#session, [id]);
      const creation = waiting.findFailedCreate(id);
      if (creation && !creation._tx_sent) {
        // The server never had the record, so it doesn't need to know about the deletion.
        await rollbackTransaction(this.#session, creation);
        return { id };
      }
      const write = new LocalWrite(this.#session, this.#options);
      // The device only knows the first event of a new series.
      await write.delete(module, id, isOfAll || (creation !== undefined && isForSeries(creation)));
      await write.carryOut();
      return { id };
    });
  }

  /** Marking a record as a favorite also follows it. */
  favorite(module: string, id: string, flag: boolean): Promise<StoredRecord> {
    const values = { id, my_favorite: flag, ...(flag && { following: true }) };
    return this.#mark(module, SyncActions.FAVORITE, values);
  }

  follow(module: string, id: string, flag: boolean): Promise<StoredRecord> {
    return this.#mark(module, SyncActions.FOLLOW, { id, following: flag });
  }

  createRelated(path: LinkPath, values: Attributes): Promise<LinkedRecords> {
    const work = async (write: LocalWrite, { relatedModule }: Link) => {
      const id = await write.create(relatedModule, values, path);
      write.view(relatedModule, id);
      return id;
    };
    return this.#writePair(path, work, { isNew: true });
  }

  updateRelated(
    path: LinkPath,
    values: Attributes & { id: string },
    options?: UpdateOptions,
  ): Promise<LinkedRecords> {
    return this.#writePair(path, async (write, link) => {
      await write.update(link.relatedModule, values, { ...options, path });
      write.view(link.relatedModule, values.id);
      const isOfPair =
        link.type === 'table' && Object.values(link.extraColumns).some((field) => field in values);
      if (isOfPair && (await this.#isLinked(path, values.id))) {
        const pair = { id: path.id, relatedId: values.id };
        write.add(
          ...buildSqlReplaceRelationship(this.#session.model, link, pair, { ts: write.ts, related: values }),
        );
      }
      return values.id;
    });
  }

  link(path: LinkPath, relatedId: string, values?: Attributes): Promise<LinkedRecords> {
    return this.#writePair(path, async (write) => {
      if (!(await this.#isLinked(path, relatedId))) await write.link(path, relatedId, values);
      return relatedId;
    });
  }

  unlink(path: LinkPath, relatedId: string): Promise<LinkedRecords> {
    return this.#writePair(path, async (write) => {
      await write.unlink(path, relatedId);
      return relatedId;
    });
  }

  #mark(
    module: string,
    action: typeof SyncActions.FAVORITE | typeof SyncActions.FOLLOW,
    values: Attributes & { id: string },
  ): Promise<StoredRecord> {
    return this.#writeRecord(module, values, async (write) => {
      await write.change(this.#session.table(module), { action, values });
      return values.id;
    });
  }

  /** Writes the record, notes that the user has viewed it, and returns its current state. */
  #writeRecord(
    module: string,
    values: Attributes,
    work: (write: LocalWrite) => Promise<string>,
    origin?: { isNew: boolean },
  ): Promise<StoredRecord> {
    const select = (id: string) => this.#session.table(module).select([id]);
    const change = async () => {
      const write = new LocalWrite(this.#session, this.#options);
      const id = await work(write);
      write.view(module, id);
      const [rows] = await write.carryOut(select(id));
      const [record] = await toRecords(this.#session, module, rows, true);
      return record ?? { id, _module: module };
    };
    return this.#run(module, values, change, origin);
  }

  #writePair(
    path: LinkPath,
    work: (write: LocalWrite, link: Link) => Promise<string>,
    { isNew = false } = {},
  ): Promise<LinkedRecords> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const write = new LocalWrite(this.#session, this.#options);
      const relatedId = await work(write, link);
      const selects: [module: string, id: string][] = [
        [path.module, path.id],
        [link.relatedModule, relatedId],
      ];
      const reads = selects.flatMap(([module, id]): SqlStatement[] =>
        this.#session.table(module).select([id]),
      );
      const related = { id: relatedId, owner: path.id };
      const tops = await this.#listTops(link.relatedModule, related, { isNew, path });
      const answers = await this.#keepTops(tops, relatedId, () => write.carryOut(reads));
      const [own, others] = tops.length ? await this.#session.read(reads) : answers;
      const [record] = await toRecords(this.#session, path.module, own, true);
      const [related_record] = await toRecords(this.#session, link.relatedModule, others, true);
      return { record, related_record };
    });
  }

  /** Runs a change as one task, and adds up the deal or quote again. */
  #run<Result>(
    module: string,
    values: Attributes,
    change: () => Promise<Result>,
    origin?: { isNew: boolean },
  ): Promise<Result> {
    return this.#session.run(async () =>
      this.#keepTops(await this.#listTops(module, values, origin), values.id, change),
    );
  }

  /** The screens get the changed record itself with the answer, but not those that add it up. */
  async #keepTops<Result>(
    tops: RecordReference[],
    changedId: unknown,
    change: () => Promise<Result>,
  ): Promise<Result> {
    const result = await keepTotals(this.#session, tops, change);
    for (const { module, id } of tops) if (id !== changedId) announceUpdate(module, id);
    return result;
  }

  /**
   * The form of a quote saves the totals of groups and quotes itself, and line items come after them. With a network it leaves
   * all totals to the server, which may not answer. So new records are added up here, through the record that they are made for.
   */
  async #listTops(
    module: string,
    { id, ...values }: Attributes,
    { isNew = false, path }: { isNew?: boolean; path?: LinkPath } = {},
  ): Promise<RecordReference[]> {
    if (isDocument(module) && !isNew) return [];
    const isOfDocument = path && isDocument(path.module) && OWNERS[module] === path.module;
    if (isOfDocument) return [await findTop(this.#session, path.module, path.id)];
    return listTops(this.#session, { module, id: String(id) }, Object.values(values));
  }

  async #isLinked(path: LinkPath, relatedId: string): Promise<boolean> {
    const link = findLink(this.#session, path);
    const subject = this.#session.subject(link.relatedModule);
    const select = buildSqlSelectManyRelated(subject, link, path.id, { max_num: 1 }, relatedId);
    const [rows = []] = await this.#session.read([select]);
    return rows.length > 0;
  }
}
