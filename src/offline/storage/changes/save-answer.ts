import { groupBy, map, union, uniq } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow, SqlStatement, SqlValue } from '../../../plugins/platform-calls';
import { readNames, readText } from '../../sql/column-values';
import {
  buildDeleteRelationship,
  buildSqlReplaceRelationship,
  selectPartners,
} from '../../sql/link-statements';
import type { End, Link, TableLink } from '../../sql/links';
import { lacksFormerValues, type RecordReference } from '../../sql/log-row';
import { updateTransaction } from '../../sql/log-statements';
import type { ModuleTable } from '../../sql/module-table';
import { listChosenColumns } from '../log/partner-choices';
import { WaitingChanges } from '../log/waiting-changes';
import type { ServerAnswer } from '../offline-storage';
import { findPartLink } from '../records/owners';
import { type AnsweredLink, type AnswerParts, takeApart } from '../records/server-answer-parts';
import { mergeCopy, storeCopy } from '../records/store-copy';
import type { StorageSession } from '../storage-session';
import { Deal, listUnclearTotals } from '../values/deal';
import { passOnToNews } from './pass-on';

/** A record's own fields say which partners it shows, so the answer for the record updates them. */
const BOTH: End[] = ['own', 'related'];

/** A record of an answer that is about to be stored. */
interface Entry {
  table: ModuleTable;
  stored?: SqlRow;
  row: SqlRow;
  /** The date of the version that the row has values of. */
  date?: SqlValue;
}

/**
 * Builds the statements that store an answer; none if the device has it already. Also returns deals whose waiting changes now
 * affect more line items.
 */
export async function planSave(
  session: StorageSession,
  answer: ServerAnswer,
): Promise<{ statements: SqlStatement[]; deals: RecordReference[] }> {
  const parts = takeApart(session.model, answer);
  if (!parts.records.length && !parts.links.length) return { statements: [], deals: [] };
  const { stored, partners, waiting } = await readStored(session, parts);
  const log = await session.log.read();
  const chosen = listChosenColumns(session.model, log);
  const entries = new Map<string, Entry>();

  for (const { table, values, knownLists } of parts.records) {
    const key = keyOf(table.name, values.id);
    const before = stored.get(key);
    const columns = waiting.columnsOf(values.id);
    const present = entries.get(key)?.row ?? before;
    // The answer may be older than the last changes that the server has accepted.
    const newer = session.listFieldsChangedSince(values.id, answer.askedAt);
    const unclear = await listUnclearTotals(session, table, before, answer);
    if (!before && newer.has('_deleted')) continue;
    // Once the user's changes are sent, the record is read again.
    const row =
      before && waiting.hasChanged(values.id)
        ? noteWhole(table, before, { values, knownLists, waiting })
        : mergeCopy(
            table,
            values,
            present,
            new Set([...columns, ...newer, ...unclear, ...(chosen.get(values.id) ?? [])]),
            knownLists,
          );
    // Some fields of a new version don't make the device have it. The server must notice that when it gets a change.
    const known = values._is_whole ? undefined : present?.date_modified;
    const next = known ? { ...row, date_modified: known } : row;
    entries.set(key, { table, stored: before, row: next, date: row.date_modified });
  }
  // What the user has just entered is newer than a refused change of the deal.
  const passing = answer.isChange ? [] : passOnToNews(session.model, log, [...entries.values()]);
  await addWaitingItems(session, entries);
  const pairs = parts.links.map((answered, index) =>
    planLink(session, answered, { answer, entries, stored, waiting, partners: partners[index] ?? [] }),
  );
  const isAlone = parts.records.length === 1;
  const records = [...entries.values()].flatMap(({ table, row, stored: before }) =>
    storeCopy(session.model, table, row, before, { isAlone }),
  );
  const lost = await planRemovals(session, answer, parts.links, partners);
  return {
    statements: [...records, ...pairs.flat(), ...lost, ...passing.map((row) => updateTransaction(row))],
    deals: passing.map(({ _tx_bean_module: module, _tx_bean_id: id }) => ({ module, id })),
  };
}

/** The waiting changes of a record go on from its whole version now, unless the user has to decide about them first. */
function noteWhole(
  table: ModuleTable,
  row: SqlRow,
  { values, knownLists, waiting }: { values: Attributes; knownLists: string[]; waiting: WaitingChanges },
): SqlRow {
  const isOpen = waiting.rows.some((each) => each._tx_bean_id === values.id && lacksFormerValues(each));
  if (!values._is_whole || row._is_whole || isOpen) return row;
  return table.toRow({ _is_whole: 1, _known_lists: union(readNames(row, '_known_lists'), knownLists) }, row);
}

/** The server's totals of deals lack the waiting changes of line items. */
async function addWaitingItems(session: StorageSession, entries: Map<string, Entry>): Promise<void> {
  const deals = [...entries.values()].filter(({ table }) => findPartLink(session.model, table.name));
  const [{ table } = {}] = deals;
  // The totals are those of the new version, even if the device doesn't have all of it.
  const rows = deals.map(({ row, date = null }) => ({ ...row, date_modified: date }));
  const found = table ? await Deal.find(session, table, rows, { onlyWaiting: true }) : [];
  for (const deal of found) {
    const entry = entries.get(keyOf(deal.table.name, readText(deal.row, 'id')));
    if (entry) entry.row = { ...deal.show('current'), date_modified: entry.row.date_modified ?? null };
  }
}

/** Reads everything that the answer may change in one go. */
async function readStored(session: StorageSession, { records, links }: AnswerParts) {
  const wanted = [
    ...records.map(({ table, values }) => ({ module: table.name, id: values.id })),
    ...links.map(({ link, id }) => ({ module: link.module, id })),
  ];
  const modules = Object.entries(groupBy(wanted, 'module'));
  const selects = modules.map(([module, some]) =>
    session.table(module).select(uniq(some.map(({ id }) => id))),
  );
  const [partners = [], ...answers] = await session.readGroups(
    links.map(({ link, id }) => selectPartners(link, id)),
    ...selects,
  );
  const rows = modules.flatMap(([module], index) =>
    (answers[index] ?? []).flat().map((row): [string, SqlRow] => [keyOf(module, readText(row, 'id')), row]),
  );
  return { stored: new Map(rows), partners, waiting: await WaitingChanges.of(session, map(wanted, 'id')) };
}

interface Known {
  answer: ServerAnswer;
  entries: Map<string, Entry>;
  stored: Map<string, SqlRow>;
  waiting: WaitingChanges;
  partners: SqlRow[];
}

/** Stores the links of an answer: in a column of the records, or in a table of links. */
function planLink(session: StorageSession, answered: AnsweredLink, known: Known): SqlStatement[] {
  const { link, id, related } = answered;
  const present = new Map(known.partners.map((partner) => [readText(partner, 'id'), partner]));
  return [...related].flatMap(([relatedId, values]) => {
    const pair = { id, relatedId };
    if (session.isLinkChangedSince(link, pair, known.answer.askedAt)) return [];
    if (known.answer.isChange) session.noteLinkChange(link, pair);
    const partner = present.get(relatedId);
    if (partner && !partner._deleted && hasSameExtras(link, partner, values)) return [];
    if (known.waiting.holdsPair(link, id, relatedId)) return [];
    const isMain = link.type === 'column' || isMainPartner(link, known, id, relatedId);
    return buildSqlReplaceRelationship(session.model, link, pair, { related: values, isMain, shown: BOTH });
  });
}

function hasSameExtras(link: Link, partner: SqlRow, values: Attributes): boolean {
  if (link.type === 'column') return true;
  return Object.entries(link.extraColumns).every(
    ([column, field]) => !(field in values) || String(values[field] ?? '') === readText(partner, column),
  );
}

/** If the record marks a main partner, this is the one that it shows. */
function isMainPartner(link: TableLink, { entries, stored }: Known, id: string, relatedId: string): boolean {
  const { flagged } = link;
  const column = flagged && link.shownIn[flagged]?.id;
  if (!column) return false;
  const [module, holder, partner] =
    flagged === 'own' ? [link.module, id, relatedId] : [link.relatedModule, relatedId, id];
  const key = keyOf(module, holder);
  const row = entries.get(key)?.row ?? stored.get(key);
  return row !== undefined && readText(row, column) === partner;
}

/** Unlinks the records that are missing from a complete answer, except for links that wait to be sent. */
async function planRemovals(
  session: StorageSession,
  { askedAt, isChange }: ServerAnswer,
  links: AnsweredLink[],
  partners: SqlRow[][],
): Promise<SqlStatement[]> {
  const lost = links.flatMap(({ link, id, related, isComplete }, index) =>
    (isComplete ? (partners[index] ?? []) : [])
      .filter((partner) => !partner._deleted && !related.has(readText(partner, 'id')))
      .map((partner) => ({ link, id, relatedId: readText(partner, 'id') }))
      .filter((pair) => !session.isLinkChangedSince(link, pair, askedAt)),
  );
  if (isChange) for (const { link, ...pair } of lost) session.noteLinkChange(link, pair);
  if (!lost.length) return [];
  const waiting = await WaitingChanges.of(
    session,
    uniq(lost.flatMap(({ id, relatedId }) => [id, relatedId])),
  );
  return lost
    .filter(({ link, id, relatedId }) => !waiting.holdsPair(link, id, relatedId))
    .flatMap(({ link, id, relatedId }) =>
      buildDeleteRelationship(session.model, link, { id, relatedId }, { shown: BOTH }),
    );
}

const keyOf = (module: string, id: string) => `${module} ${id}`;
