import { groupBy, map, mapValues, uniq, uniqBy } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { readText } from '../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../sql/link-statements';
import type { RecordReference } from '../sql/log-row';
import { ident } from '../sql/statement';
import { completeCopies } from './changes/complete-copies';
import { keepDealTotals } from './changes/deal-totals';
import { listPassingFields, takePassedOn } from './changes/pass-on';
import { planSave } from './changes/save-answer';
import { keepDocumentTotals, noteNewTotals } from './changes/totals';
import { WaitingChanges } from './log/waiting-changes';
import type { LinkPath, ServerAnswer, ServerCopies } from './offline-storage';
import { findLinkedPart, listDeals } from './records/owners';
import { removeRecords } from './records/remove-records';
import { findLink } from './records/sql-stored-records';
import { planMarks } from './sql-pull-marks';
import type { StorageSession } from './storage-session';
import type { Age } from './values/deal';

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
      const isCompleted = await completeCopies(this.#session, answer);
      const { statements, deals: passing } = await planSave(this.#session, answer);
      const store = () => this.#session.write([...statements, ...markPartial(this.#session, answer)]);
      await keepDealTotals(this.#session, passing, store, () => 'current');
      const removed = await this.#removeDeleted(answer);
      return isCompleted || statements.length > 0 || removed.length > 0;
    };
    const changed = (answer.isChange ? answer.records : []).map(({ id, _module = answer.module }) => ({
      module: String(_module),
      id: String(id),
    }));
    return this.#session.run(async () => {
      const deals = await this.#listOutdated(answer);
      const isKnown = !deals.length || answer.isWhole || (await this.#hasAll(answer));
      const keepDocuments = () => keepDocumentTotals(this.#session, modules, save);
      return this.#change(changed, deals, keepDocuments, isKnown ? 'outdated' : 'unknown');
    });
  }

  /** A list can name records that the server has deleted. */
  async #removeDeleted({ records, module }: ServerAnswer): Promise<string[]> {
    const removed: string[] = [];
    const deleted = groupBy(
      records.filter((record) => record.deleted),
      (record) => String(record._module ?? module),
    );
    for (const [name, some] of Object.entries(deleted)) {
      const ids = some.map(({ id }) => String(id));
      removed.push(...(await removeCopies(this.#session, name, ids)));
    }
    return removed;
  }

  /**
   * Makes a change of these records that the server has already made. It has added up again what they belonged to, and what
   * they belong to now.
   */
  async #change<Result>(
    changed: RecordReference[],
    deals: RecordReference[],
    change: () => Promise<Result>,
    age: Age = 'outdated',
  ): Promise<Result> {
    const noteTotals = async () => {
      for (const record of changed) await noteNewTotals(this.#session, record, deals);
    };
    await noteTotals();
    const result = await keepDealTotals(this.#session, deals, change, () => age);
    await noteTotals();
    return result;
  }

  /** The deals that add up these records, or will. `names` can have their ids. */
  async #listDeals(records: RecordReference[], names: string[] = []): Promise<RecordReference[]> {
    const found = await Promise.all(records.map((record) => listDeals(this.#session, record, names)));
    return uniqBy(found.flat(), 'id');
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
      const removed = isChange ? ids.map((id) => ({ module, id })) : [];
      const remove = () => removeCopies(this.#session, module, ids);
      return this.#change(removed, await this.#listDeals(removed), remove);
    });
  }

  async passOn(module: string, { id, ...values }: Attributes & { id: string }): Promise<void> {
    const changes = mapValues(values, (after) => ({ before: null, after }));
    if (!listPassingFields(changes).length) return;
    await this.#session.run(async () => {
      const deal = { _tx_bean_module: module, _tx_bean_id: id, _tx_updated_fields: changes };
      const waiting = await WaitingChanges.all(this.#session);
      await this.#session.write(await takePassedOn(this.#session, deal, waiting));
    });
  }

  link(path: LinkPath, relatedId: string): Promise<void> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const pair = { id: path.id, relatedId };
      this.#session.noteLinkChange(link, pair);
      const linked = findLinkedPart(link, pair);
      const replace = () => this.#session.write(buildSqlReplaceRelationship(this.#session.model, link, pair));
      await this.#change(linked, await this.#listDeals(linked, [path.id, relatedId]), replace);
    });
  }

  unlink(path: LinkPath, relatedId: string, { isChange = false } = {}): Promise<void> {
    return this.#session.run(async () => {
      const link = findLink(this.#session, path);
      const pair = { id: path.id, relatedId };
      this.#session.noteLinkChange(link, pair);
      const waiting = await WaitingChanges.of(this.#session, [path.id, relatedId]);
      if (waiting.holdsPair(link, path.id, relatedId)) return;
      const unlinked = isChange ? findLinkedPart(link, pair) : [];
      const remove = () => this.#session.write(buildDeleteRelationship(this.#session.model, link, pair));
      await this.#change(unlinked, await this.#listDeals(unlinked), remove);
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

function markPartial(session: StorageSession, { module, records, isPartial }: ServerAnswer): SqlStatement[] {
  const ids = isPartial ? map(records, 'id').filter(Boolean) : [];
  return planMarks(
    session,
    module,
    ids.map((id) => ({ id: String(id), action: 'update' })),
  );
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
