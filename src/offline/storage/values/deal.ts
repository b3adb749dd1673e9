import { intersection, isEmpty, isNil, map, mapValues, omit, omitBy, pickBy, round } from 'lodash-es';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { isConverted } from '../../../framework/records/amounts';
import type { Attributes } from '../../../framework/records/model';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { membersOf } from '../../../framework/utils/members';
import type { SqlRow } from '../../../plugins/platform-calls';
import type { Link } from '../../sql/links';
import { type LogRow, type RecordRow, SyncActions } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { createOwner, findPartLink } from '../records/owners';
import { readServerTotals, withServerTotals } from '../records/server-totals';
import type { StorageSession } from '../storage-session';
import { convertColumns, listAmounts } from './amounts';
import { addsUp, calculate, calculateAgain, listConsequences, listSources } from './calculated-values';
import { type LineItems, WaitingItems } from './waiting-items';

/*
 * The server adds up the line items that it has. While changes of line items wait, for days if it has refused them, the
 * device shows others. So it keeps the server's totals of the deal, and works out from them what it shows.
 */

/** A stored deal with its line items. */
export class Deal {
  readonly row: SqlRow;
  readonly table: ModuleTable;
  readonly #link: Link;
  readonly #items: LineItems;
  /** The waiting changes of the deal itself. */
  readonly #changes: RecordRow[];

  private constructor(
    [table, link]: [ModuleTable, Link],
    row: SqlRow,
    items: LineItems,
    changes: RecordRow[],
  ) {
    this.row = row;
    this.table = table;
    this.#link = link;
    this.#items = items;
    this.#changes = changes;
  }

  /** The rows of a module, if these are deals. Can leave out those whose line items don't wait. */
  static async find(
    session: StorageSession,
    table: ModuleTable,
    rows: SqlRow[],
    { onlyWaiting = false } = {},
  ): Promise<Deal[]> {
    const link = findPartLink(session.model, table.name);
    if (!link || !rows.length) return [];
    const waiting = await WaitingItems.read(session, link);
    const wanted = rows.filter((row) => !onlyWaiting || waiting.areIn(row));
    return Promise.all(
      wanted.map(
        async (row) => new Deal([table, link], row, await waiting.listOf(row), waiting.listChanges(row)),
      ),
    );
  }

  /**
   * The row with the totals that the device shows. `former` is the deal before the server has changed line items with an
   * answer that doesn't have the deal. It is null if the device lacked them: then the server's totals aren't known any more.
   */
  show(former?: Deal | null): SqlRow {
    const { server, device } = this.#items;
    const known = this.#readServerRow();
    if (former) Object.assign(known, this.#addUp(known, former.#items.server, server));
    if (former === null) for (const { name } of this.#totals) known[name] = null;
    const totals = { ...this.#addUp(known, server, device), ...(!device.length && this.#listEntered()) };
    const changed = Object.keys(totals).filter((name) => totals[name] !== known[name]);
    const shown = { ...known, ...totals };
    Object.assign(
      shown,
      listConsequences(this.table, { given: changed, changed, before: known, after: shown }),
    );
    const replaced = pickBy(known, (value, name) => value !== shown[name]);
    if (isEmpty(replaced)) return known;
    const isLacking = Object.keys(replaced).some((name) => isNil(shown[name]));
    const { date_modified } = { ...known, ...readServerTotals(this.row) };
    return {
      ...shown,
      ...(isLacking && { _is_whole: 0 }),
      _server_totals: JSON.stringify({ ...replaced, currency_id: known.currency_id, date_modified }),
    };
  }

  /** The server doesn't have it yet. */
  get #isNew(): boolean {
    return this.#changes.some(({ _tx_action }) => _tx_action === SyncActions.CREATE);
  }

  get #totals(): FieldDefinition[] {
    return this.table.fields.filter(
      ({ calculated, formula }) => calculated && listSources(formula).includes(this.#link.name),
    );
  }

  /** The row with the totals of the server, in the present currency. */
  #readServerRow(): SqlRow {
    const kept = readServerTotals(this.row);
    if (isEmpty(kept)) return { ...this.row, ...(this.#isNew && this.#addUpNothing()) };
    const amounts = intersection(listAmounts(this.table, this.row), Object.keys(kept));
    const totals = map(this.#totals, 'name');
    // The user may have changed something else that these follow from.
    const others = this.table.fields.filter(({ name }) => name in kept && !totals.includes(name));
    const row = { ...withServerTotals(this.row), ...convertColumns(this.table, amounts, kept, this.row) };
    return calculateAgain(this.table, others, row);
  }

  /** The totals of a new deal, which the server gets before its line items. */
  #addUpNothing(): SqlRow {
    const deal = createOwner(this.#link, this.table.toRecord(this.row, true), []);
    const counts = this.#totals.filter(({ enforced }) => enforced);
    const results = counts.map((field) => [field.name, calculate(this.table, field, deal) ?? null]);
    return { ...Object.fromEntries(results), ...this.#listEntered() };
  }

  /** The totals of a row with line items after some of them have changed. Null stands for what the device can't know. */
  #addUp(row: SqlRow, before: Attributes[], after: Attributes[]): SqlRow {
    const values = this.table.toRecord(row, true);
    const [from, to] = [before, after].map((items) => createOwner(this.#link, values, items)) as [
      TarvoBean,
      TarvoBean,
    ];
    const totals = this.#totals.map((field) => ({
      field,
      value: row[field.name] ?? null,
      former: calculate(this.table, field, from),
      present: calculate(this.table, field, to),
    }));
    // Users enter the amount of a deal without line items. The totals that nobody can enter tell whether there are any.
    const counts = totals.flatMap(({ field, value }) => (field.enforced ? (value ?? []) : []));
    const isFirst =
      !before.length && (this.#isNew || (counts.length > 0 && counts.every((count) => count === 0)));
    const hasOthers = before.length > 0 || counts.some(Number);
    const changed = totals.filter(({ former, present }) => former !== present);
    return Object.fromEntries(
      changed.map(({ field, value, former, present }) => {
        const isExact = isFirst || value === former;
        const isKnown = !isNil(value) && !isNil(former) && !isNil(present);
        const canAdd = isKnown && addsUp(field) && (field.enforced || hasOthers);
        const sum = canAdd ? round(Number(value) + Number(present) - Number(former), 6) : null;
        return [field.name, (isExact ? present : sum) ?? null];
      }),
    );
  }

  /** What users have entered since the deal has no line items. */
  #listEntered(): SqlRow {
    const entered: SqlRow = {};
    for (const { name } of this.#totals.filter(({ enforced }) => !enforced)) {
      const changes = this.#changes
        .map(({ _tx_updated_fields }) => _tx_updated_fields ?? {})
        .filter((fields) => fields[name] && !fields[name].isLeftToServer);
      const isOwn = changes.some(
        (fields) => !isConverted(name, mapValues(fields, 'before'), mapValues(fields, 'after')),
      );
      if (isOwn) entered[name] = this.table.toColumn(name, changes.at(-1)?.[name]?.after) ?? null;
    }
    return entered;
  }
}

/**
 * The columns of a stored deal that an answer doesn't replace, because it isn't clear which line items its totals include. The
 * deal is read again as soon as that is clear.
 */
export async function listUnclearTotals(
  session: StorageSession,
  table: ModuleTable,
  row: SqlRow = {},
  ended?: LogRow[],
): Promise<string[]> {
  const link = findPartLink(session.model, table.name);
  if (!link || !row._server_totals) return [];
  const waiting = await WaitingItems.read(session, link, ended);
  const { currency_id, date_modified, ...totals } = readServerTotals(row);
  // Without its date, the device doesn't have the new version, but it has to know that there is one.
  const names = [...Object.keys(totals), '_server_totals', ...(row.date_modified ? ['date_modified'] : [])];
  return waiting.areUnclearIn(row) ? names : [];
}

/**
 * The totals of a new deal as the server gets them, before its line items. If these are undone, the deal keeps its totals, so
 * they don't count any line items.
 */
export function listFirstTotals(model: OfflineModel, table: ModuleTable, values: Attributes): Attributes {
  const link = findPartLink(model, table.name);
  if (!link || isEmpty(membersOf(values[link.name]).create)) return {};
  const deal = createOwner(link, omit(values, link.name), []);
  const totals = table.fields.filter(
    ({ name, formula }) => name in values && listSources(formula).includes(link.name),
  );
  const results = totals.map((field) => [field.name, calculate(table, field, deal)]);
  // The server could refuse a deal without its date.
  return omitBy(table.toValues(Object.fromEntries(results)), (value) => isNil(value) || value === '');
}
