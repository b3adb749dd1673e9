import { map, uniq, uniqBy } from 'lodash-es';
import type { SqlRow } from '../../plugins/platform-calls';
import { readText } from '../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../sql/link-statements';
import type { RecordReference } from '../sql/log-row';
import { ident } from '../sql/statement';
import { keepDealTotals } from './changes/deal-totals';
import { planSave } from './changes/save-answer';
import { keepDocumentTotals } from './changes/totals';
import { WaitingChanges } from './log/waiting-changes';
import type { LinkPath, ServerAnswer, ServerCopies } from './offline-storage';
import { listDeals } from './records/owners';
import { removeRecords } from './records/remove-records';
import { findLink } from './records/sql-stored-records';
import type { StorageSession } from './storage-session';

export class SqlServerCopies implements ServerCopies {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  get changeCount(): number {
    return this.#session.changeCount;
  }

  saveRecords(answer: ServerAnswer): Promise<boolean> {
    // Answers to requests from now on include this change.
    if (answer.isChange) for (const record of answer.records) this.#session.noteChange(record);
    const modules = uniq(answer.records.map(({ _module }) => String(_module ?? answer.module)));
    const save = async () => {
      const statements = await planSave(this.#session, answer);
      await this.#session.write(statements);
      return statements.length > 0;
    };
    return this.#session.run(async () => {
      const deals = await this.#listOutdated(answer);
      const isKnown = !deals.length || answer.isWhole || (await this.#hasAll(answer));
      const keepDocuments = () => keepDocumentTotals(this.#session, modules, save);
      return keepDealTotals(this.#session, deals, keepDocuments, () => (isKnown ? 'outdated' : 'unknown'));
    });
  }

  /** The deals whose totals the server has changed together with the line items of an answer that lacks them. */
  async #listOutdated({ module, records, owner, isChange }: ServerAnswer): Promise<RecordReference[]> {
    const found = (isChange ? records : []).map(({ id, ...values }) =>
      listDeals(this.#session, { module, id: String(id) }, Object.values(values)),
    );
    const known = [owner?.id, ...map(records, 'id')];
    return uniqBy((await Promise.all(found)).flat(), 'id').filter(({ id }) => !known.includes(id));
  }

  async #hasAll({ module, records }: ServerAnswer): Promise<boolean> {
    const ids = records.map(({ id }) => String(id));
    return (await this.#session.read(this.#session.table(module).select(ids))).flat().length === ids.length;
  }

  remove(module: string, ids: string[], { isChange = false } = {}): Promise<string[]> {
    return this.#session.run(async () => {
      const deals = (isChange ? ids : []).map((id) => listDeals(this.#session, { module, id }, []));
      const remove = () => removeCopies(this.#session, module, ids);
      return keepDealTotals(this.#session, (await Promise.all(deals)).flat(), remove, () => 'outdated');
    });
  }

  link(path: LinkPath, relatedId: string): Promise<void> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const pair = { id: path.id, relatedId };
      this.#session.noteLinkChange(link, pair);
      const deals = await listDeals(this.#session, { module: link.relatedModule, id: relatedId }, [path.id]);
      const replace = () => this.#session.write(buildSqlReplaceRelationship(this.#session.model, link, pair));
      await keepDealTotals(this.#session, deals, replace, () => 'outdated');
    });
  }

  unlink(path: LinkPath, relatedId: string): Promise<void> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const pair = { id: path.id, relatedId };
      this.#session.noteLinkChange(link, pair);
      const waiting = await WaitingChanges.of(this.#session, [path.id, relatedId]);
      if (waiting.holdsPair(link, path.id, relatedId)) return;
      await this.#session.write(buildDeleteRelationship(this.#session.model, link, pair));
    });
  }

  deleteRecurrenceRecords(module: string, id: string, { keepsFirst = false } = {}): Promise<void> {
    return this.#session.run(async () => {
      const first = (await this.#readSeries(module, 'id', id))[0]?.repeat_parent_id || id;
      const others = await this.#readSeries(module, 'repeat_parent_id', String(first));
      const ids = others.map((row) => readText(row, 'id'));
      await removeCopies(this.#session, module, keepsFirst ? ids : [String(first), ...ids]);
    });
  }

  /** Appointments that belong to a series according to the given column. Other modules have no series. */
  async #readSeries(module: string, column: 'id' | 'repeat_parent_id', value: string): Promise<SqlRow[]> {
    if (!this.#session.model.table(module)?.hasColumn('repeat_parent_id')) return [];
    const sql = `SELECT "id", "repeat_parent_id" FROM ${ident(module)} WHERE ${ident(column)} = ?`;
    const [rows = []] = await this.#session.read([{ sql, params: [value] }]);
    return rows;
  }
}

/** Removes the records that no waiting change names, and returns their ids. */
export async function removeCopies(
  session: StorageSession,
  module: string,
  ids: string[],
  options?: { keepsChildren?: boolean },
): Promise<string[]> {
  const waiting = await WaitingChanges.of(session, ids);
  const removable = ids.filter((id) => !waiting.names(id));
  await session.write(await removeRecords(session, module, removable, options));
  return removable;
}
