import {
  intersection,
  isEmpty,
  isEqual,
  isNil,
  keyBy,
  map,
  mapValues,
  omit,
  omitBy,
  pick,
  round,
} from 'lodash-es';
import { app } from '../../../framework/app';
import { isCalculatedByServer } from '../../../framework/metadata/calculated-by-server';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { isConverted, isSameCurrency } from '../../../framework/records/amounts';
import type { Attributes } from '../../../framework/records/model';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { membersOf } from '../../../framework/utils/members';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import type { Link } from '../../sql/links';
import { type LogRow, type RecordRow, SyncActions } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { listFields } from '../log/waiting-changes';
import { createOwner, findPartLink } from '../records/owners';
import { readServerTotals, writeServerTotals } from '../records/server-totals';
import type { StorageSession } from '../storage-session';
import { convertColumns, listAmounts } from './amounts';
import {
  addsUp,
  calculate,
  calculateAgain,
  isResult,
  listConsequences,
  listRelatedSources,
  listSources,
  withoutValues,
} from './calculated-values';
import { type LineItems, WaitingItems } from './waiting-items';

/*
 * The server adds up the line items that it has. While changes of line items wait, for days if it has refused them, the
 * device shows others. So it keeps the server's totals of the deal, and works out from them what it shows.
 *
 * For example, a deal is worth 350: the line items A with 100, B with 200, and one with 50 that the device doesn't store. The
 * user changes B to 250, and this change waits. `LineItems` then has A and B twice:
 *
 *   server: 100 + 200 = 300      device: 100 + 250 = 350      shown: 350 + (350 - 300) = 400
 *
 * What happens next decides about the server's total, which has an `Age`:
 *
 * - The user changes A to 110. The server still has 350 ('same'), so the device shows 350 + (360 - 300) = 410.
 * - The server gets B with 250. If its answer has the deal's new total, that is 400 ('current'). If not, the device has the
 *   total from before ('outdated'), and adds what has changed on the server: 350 + (350 - 300) = 400.
 * - The server changes the line item that the device doesn't store. It can't tell the difference ('unknown'), so the total is
 *   null until the deal is read again.
 * - A colleague changes B to 220, and the user has to decide between 220 and 250. The server's new total is 370. `theirs` has
 *   the colleague's B, which replaces the one in `server`: 370 + (350 - 320) = 400.
 */

/** How the server's totals that the device has relate to a change. The example above has one case for each. */
export type Age =
  /** Only the user has changed something, so they stay. */
  | 'same'
  /** They are from after the change. */
  | 'current'
  /** They are from before the server has changed line items. */
  | 'outdated'
  /** Like `outdated`, but the device didn't have these line items before. */
  | 'unknown';

/** A stored deal with its line items. */
export class Deal {
  readonly row: SqlRow;
  readonly table: ModuleTable;
  readonly #link: Link;
  readonly #items: LineItems;
  /** The waiting changes of the deal itself. */
  readonly #changes: RecordRow[];
  readonly #totals: FieldDefinition[];
  readonly #columns: string[];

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
    this.#totals = listTotals(table, link);
    this.#columns = listTotalColumns(table, link);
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

  /** The row with the totals that the device shows. `former` is the deal before the change. */
  show(age: Age, former?: Deal): SqlRow {
    const { server, device, theirs } = this.#items;
    const kept = this.#findServerTotals(age, former);
    const known = this.#takeIn(kept);
    const totals = { ...this.#addUp(known, server, device), ...(!device.length && this.#listEntered()) };
    const shown = this.#follow(known, totals);
    const isSame = isSameCurrency(shown, kept) && this.#columns.every((name) => shown[name] === kept[name]);
    const isLacking = this.#columns.some((name) => isNil(shown[name]) && !isNil(known[name]));
    return {
      ...shown,
      ...(isLacking && { _is_whole: 0 }),
      _server_totals: isSame && !theirs.length ? null : writeServerTotals(kept, theirs),
    };
  }

  /** The server doesn't have it yet. */
  get #isNew(): boolean {
    return this.#changes.some(({ _tx_action }) => _tx_action === SyncActions.CREATE);
  }

  /** The server's totals with their currency and date. Whatever the user does, the server still has them. */
  #findServerTotals(age: Age, former?: Deal): SqlRow {
    if (age === 'same' && former) return former.#serverTotals;
    const kept = this.#serverTotals;
    const names = Object.keys(kept);
    if (age === 'unknown')
      return { ...kept, ...Object.fromEntries(this.#columns.map((name) => [name, null])) };
    if (age !== 'outdated' || !former) return kept;
    const row = { ...this.row, ...kept };
    return pick(this.#follow(row, this.#addUp(row, former.#items.server, this.#items.server)), names);
  }

  get #serverTotals(): SqlRow {
    const kept = readServerTotals(this.row);
    if (!isEmpty(kept)) return kept;
    const counts = this.#totals.filter(({ enforced }) => enforced);
    // The server gets a new deal before its line items.
    const first = this.#isNew && {
      ...addUpNothing(this.table, this.#link, this.table.toRecord(this.row, true), counts),
      ...this.#listEntered(),
    };
    const row = { ...this.row, ...first };
    return pick({ currency_id: null, date_modified: null, ...row }, [
      ...this.#columns,
      'currency_id',
      'date_modified',
    ]);
  }

  /** The row with the totals of the server, in the present currency. */
  #takeIn(kept: SqlRow): SqlRow {
    const amounts = intersection(listAmounts(this.table, this.row), Object.keys(kept));
    const row = {
      ...this.row,
      ...omit(kept, 'currency_id', 'date_modified'),
      ...convertColumns(this.table, amounts, kept, this.row),
    };
    // The user may have changed something else that these follow from.
    const changed = this.#changes.flatMap((change) => listFields(change._tx_updated_fields));
    const totals = map(this.#totals, 'name');
    const results = this.table.fields.filter(
      ({ name, formula }) =>
        name in kept && !totals.includes(name) && intersection(listSources(formula), changed).length,
    );
    return calculateAgain(this.table, results, row);
  }

  /** A row with other totals, and with what follows from them. */
  #follow(row: SqlRow, totals: SqlRow): SqlRow {
    const changed = Object.keys(totals).filter((name) => totals[name] !== row[name]);
    const lost = changed.filter((name) => totals[name] === null);
    const next = withoutValues({ ...row, ...totals }, lost);
    return {
      ...next,
      ...listConsequences(this.table, { given: changed, changed, before: row, after: next }),
    };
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
    const hadNone =
      !before.length && (this.#isNew || (counts.length > 0 && counts.every((count) => count === 0)));
    const hadSome = before.length > 0 || counts.some(Number);
    const changed = totals.filter(
      ({ field, former, present }) =>
        former !== present || (isNil(former) && this.#hasOtherSources(field, before, after)),
    );
    return Object.fromEntries(
      changed.map(({ field, value, former, present }) => {
        const isExact = hadNone || isResult(field, value, former);
        const isKnown = !isNil(value) && !isNil(former) && !isNil(present);
        const canAdd = isKnown && addsUp(field) && (field.enforced || hadSome);
        const sum = canAdd ? round(Number(value) + Number(present) - Number(former), 6) : null;
        return [field.name, (isExact ? present : sum) ?? null];
      }),
    );
  }

  /** Whether a total is different now although the device can't calculate it, because the user may not see what it adds up. */
  #hasOtherSources({ formula }: FieldDefinition, before: Attributes[], after: Attributes[]): boolean {
    const { fields = {} } = app.metadata.getModule(this.#link.relatedModule) ?? {};
    const read = listRelatedSources(formula).flatMap((name) => [name, ...listSources(fields[name]?.formula)]);
    const [former, present] = [before, after].map((items) =>
      mapValues(keyBy(items, 'id'), (item) => pick(item, read)),
    );
    return !isEqual(former, present);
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
      // The deal may have got another currency since.
      const last = this.table.toRow(mapValues(changes.at(-1), 'after'));
      if (isOwn) Object.assign(entered, convertColumns(this.table, [name], last, this.row));
    }
    return entered;
  }
}

/**
 * The columns of a stored deal that an answer doesn't replace, because it isn't clear which line items its totals include, or
 * because they have changed since it was asked for. The deal is read again as soon as that is clear.
 */
export async function listUnclearTotals(
  session: StorageSession,
  table: ModuleTable,
  row: SqlRow = {},
  { ended, askedAt }: { ended?: LogRow[]; askedAt?: number } = {},
): Promise<string[]> {
  const link = findPartLink(session.model, table.name);
  if (!link || !row.id) return [];
  const isOld = session.listFieldsChangedSince(readText(row, 'id'), askedAt).has('_server_totals');
  const isUnclear =
    isOld || (row._server_totals && (await WaitingItems.read(session, link, ended)).areUnclearIn(row));
  if (!isUnclear) return [];
  // Without its date, the device doesn't have the new version, but it has to know that there is one.
  const date = row.date_modified ? ['date_modified'] : [];
  return [...listTotalColumns(table, link), '_server_totals', ...date];
}

/**
 * The totals of a new deal as the server gets them, before its line items. If these are undone, the deal keeps its totals, so
 * they don't count any line items.
 */
export function listFirstTotals(model: OfflineModel, table: ModuleTable, values: Attributes): Attributes {
  const link = findPartLink(model, table.name);
  if (!link || isEmpty(membersOf(values[link.name]).create)) return {};
  const totals = listTotals(table, link).filter(({ name }) => name in values);
  const results = table.toValues(addUpNothing(table, link, values, totals));
  // The server could refuse a deal without its date.
  return omitBy(results, (value) => isNil(value) || value === '');
}

function listTotals(table: ModuleTable, link: Link): FieldDefinition[] {
  return table.fields.filter(
    ({ calculated, formula }) => calculated && listSources(formula).includes(link.name),
  );
}

/** The totals, and the results of formulas that read them. */
function listTotalColumns(table: ModuleTable, link: Link): string[] {
  const columns = map(listTotals(table, link), 'name');
  for (const { name, formula } of table.fields.filter(isCalculatedByServer))
    if (!columns.includes(name) && intersection(listSources(formula), columns).length) columns.push(name);
  return columns;
}

/** These totals of a deal without any line items. */
function addUpNothing(table: ModuleTable, link: Link, values: Attributes, totals: FieldDefinition[]): SqlRow {
  const deal = createOwner(link, omit(values, link.name), []);
  return Object.fromEntries(totals.map((field) => [field.name, calculate(table, field, deal) ?? null]));
}
