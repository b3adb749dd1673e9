import { omit, pick } from 'lodash-es';
import { isForLineItems } from '../../../framework/records/line-item-fields';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../../sql/link-statements';
import { type End, findShowingEnd, getShownColumns, type Link, type TableLink } from '../../sql/links';
import {
  isLinkRow,
  type LinkChange,
  type LinkRow,
  type LogRow,
  type RecordReference,
  SyncActions,
} from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { readPassedOn } from './passed-on';

/** A stored record, and what is needed to understand its changes. */
export interface Subject {
  model: OfflineModel;
  table: ModuleTable;
  id: string;
  /** The present names of its partners, by id. */
  names: Map<string, string>;
}

/** The row of a record. Links that are stored in tables of their own count as columns too, with 1 for a present link. */
export type State = SqlRow;

type Side = 'before' | 'after';

/** A record that shows the other one of a link. */
interface ShownPartner {
  record: RecordReference;
  partner: RecordReference;
  /** The column with the partner's id. */
  idColumn: string;
  /** What each column shows. */
  columns: [name: string, member: keyof RecordReference][];
}

/** Returns undefined if neither of the linked records shows the other one. */
export function findShownPartner(model: OfflineModel, row: LogRow): ShownPartner | undefined {
  const link = model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  const end = link && findShowingEnd(link);
  if (!end) return undefined;
  const roles = link.type === 'column' ? link.roles : {};
  const [idColumn = '', ...others] = getShownColumns(link, end);
  const own = { module: link.module, id: row._tx_related_id ?? '' };
  const related = { module: link.relatedModule, id: row._tx_bean_id };
  const named = others.map((name): ShownPartner['columns'][0] => [name, name in roles ? 'module' : 'name']);
  return {
    ...(end === 'own' ? { record: own, partner: related } : { record: related, partner: own }),
    idColumn,
    columns: [[idColumn, 'id'], ...named],
  };
}

/** The column of a link. Within one module, a record can have partners at both ends, such as its machine and its parts. */
function nameLink(link: Link, partner: string, end: End = 'related'): string {
  const isDirected = link.type === 'table' && !link.isMutual;
  return `${link.relationship} ${isDirected ? link.columns[end] : ''} ${partner}`;
}

/** The links that are stored in tables of their own, unless only the other record shows its partner. */
export function listPairTables({ model, table }: Subject): TableLink[] {
  return model
    .links(table.name)
    .filter((link) => link.type === 'table')
    .filter((link) => findShowingEnd(link) !== 'related');
}

/** The stored partners, in the form of columns. */
export function toState(link: TableLink, partners: SqlRow[]): State {
  return Object.fromEntries(
    partners.map((row) => [nameLink(link, readText(row, 'id')), row._deleted ? 0 : 1]),
  );
}

function listPartners(link: TableLink, state: State): string[] {
  const prefix = nameLink(link, '');
  const names = Object.keys(state).filter((name) => name.startsWith(prefix) && state[name]);
  return names.map((name) => name.slice(prefix.length));
}

/** What a change sets in the record, on one side of the change. */
export function readSide(subject: Subject, row: LogRow, side: Side): State {
  const { table, id, names } = subject;
  const state: State = { ...readLink(subject, row, side), ...readPassedOn(row, id, side) };
  if (row._tx_bean_id === id && !isLinkRow(row)) {
    if (row._tx_action === SyncActions.DELETE) state._deleted = side === 'after' ? 1 : 0;
    for (const [name, change] of Object.entries(row._tx_updated_fields ?? {})) {
      if (isForLineItems(name)) continue;
      // A total or a former value can be unknown, which isn't the same as empty.
      const isTotal = change[side] === null && table.field(name)?.calculated;
      const isUnseen = change.isUnknown || change.isUnread;
      const isUnknown = isTotal || (isUnseen && side === 'before');
      const value = isUnknown ? null : table.toColumn(name, change[side]);
      if (value !== undefined) state[name] = value;
    }
    for (const link of listPairTables(subject)) {
      const change = row._tx_updated_fields?.[link.shownIn.own?.id ?? ''];
      if (change?.after) state[nameLink(link, String(change.after))] = side === 'after' ? 1 : 0;
    }
  }
  // Partners may have been renamed since, and a new link doesn't say the name.
  for (const { name, id_name = '' } of listRelateFields(table)) {
    const known = names.get(readText(state, id_name));
    if (known !== undefined) state[name] = known;
  }
  return state;
}

/** The fields that show the name of another record. Others may show something else of it. */
function listRelateFields({ fields }: ModuleTable) {
  return fields.filter(({ name, id_name = name, rname = 'name' }) => id_name !== name && rname === 'name');
}

function readLink({ model, id }: Subject, row: LogRow, side: Side): State {
  const link = model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  const isChanged = isLinkRow(row) || row._tx_action === SyncActions.CREATE;
  if (!link || !isChanged || (row._tx_bean_id !== id && row._tx_related_id !== id)) return {};
  const isRemoval = row._tx_action === SyncActions.UNLINK;
  const {
    before = null,
    isUnknown: isUnseen = false,
    partnerWas = isRemoval ? 'main' : 'none',
  }: Partial<LinkChange> = isLinkRow(row) ? row._tx_updated_fields : {};
  const isLinked = side === 'after' ? !isRemoval : partnerWas !== 'none';
  const state: State = { [namePartner(link, row, id)]: isLinked ? 1 : 0 };

  const shown = findShownPartner(model, row);
  const isUnknown = isRemoval && side === 'before' && partnerWas !== 'main';
  if (shown?.record.id !== id || isUnknown) return state;
  const other = isRemoval ? null : before;
  const partner = isRemoval === (side === 'before') ? shown.partner : other;
  const none = isUnseen && side === 'before' ? null : '';
  const columns = shown.columns.map(([name, member]) => [name, partner ? (partner[member] ?? null) : none]);
  return { ...state, ...Object.fromEntries(columns) };
}

/** The column of the link that a row changes, in one of the two records. */
function namePartner(link: Link, row: LogRow, id: string): string {
  return row._tx_bean_id === id
    ? nameLink(link, row._tx_related_id ?? '', 'own')
    : nameLink(link, row._tx_bean_id);
}

/** Makes a change. The record may show another partner than the one that the change has replaced or removed. */
export function merge(subject: Subject, row: LogRow, state: State, change: State): State {
  const after = { ...state, ...change };
  const shown = findShownPartner(subject.model, row);
  const isRemoval = row._tx_action === SyncActions.UNLINK && shown?.record.id === subject.id;
  if (isRemoval && state[shown.idColumn] !== shown.partner.id) {
    const kept = shown.columns.map(([name]) => name);
    return { ...after, ...pick(state, kept) };
  }
  for (const link of listPairTables(subject)) {
    const id = link.shownIn.own?.id ?? '';
    const [left, partner] = [readText(state, id), readText(after, id)];
    if (left === partner) continue;
    if (partner) after[nameLink(link, partner)] = 1;
    if (left && (link.isSingle.own || row._tx_action === SyncActions.UPDATE)) after[nameLink(link, left)] = 0;
    if (isRemoval) showNext(subject, link, after);
  }
  return after;
}

/** If a record marks a main partner and has lost it, the next one takes its place. */
export function showNext({ names }: Subject, link: TableLink, state: State): void {
  const { id = '', name = '' } = link.shownIn.own ?? {};
  const next = link.flagged === 'own' && !state[id] && listPartners(link, state).at(-1);
  if (next) Object.assign(state, { [id]: next, [name]: names.get(next) ?? null });
}

/** The partners that the record has in a state. */
export function listRelated(subject: Subject, state: State): RecordReference[] {
  const shown = listRelateFields(subject.table).map(({ id_name = '', type_name = '', module = '' }) => ({
    module: readText(state, type_name) || module,
    id: readText(state, id_name),
  }));
  const others = listPairTables(subject)
    .filter(({ flagged }) => flagged === 'own')
    .flatMap((link) => listPartners(link, state).map((id) => ({ module: link.relatedModule, id })));
  return [...shown, ...others].filter(({ id }) => id);
}

/** The change of a link as it would be logged in the given state. */
export function describeLinkChange({ model, id }: Subject, row: LinkRow, state: State): LinkChange {
  const change = omit(row._tx_updated_fields, 'partnerWas');
  const link = model.link(row._tx_related_module, row._tx_link);
  const shown = findShownPartner(model, row);
  if (!link || (shown && shown.record.id !== id)) return row._tx_updated_fields;
  const isLinked = link.type === 'table' && state[namePartner(link, row, id)] === 1;
  const isMain = shown ? state[shown.idColumn] === shown.partner.id : isLinked;
  const partnerWas = isMain ? 'main' : isLinked ? 'other' : 'none';
  const isRemoval = row._tx_action === SyncActions.UNLINK;
  const before = Object.fromEntries(shown?.columns.map(([name, member]) => [member, state[name]]) ?? []);
  return {
    ...change,
    ...(!isRemoval && shown && { before: before.id ? { ...shown.partner, ...before } : null }),
    ...(partnerWas !== (isRemoval ? 'main' : 'none') && { partnerWas }),
  };
}

/** Changes the links in a table of their own from one state to another. */
export function changePairs({ model, id }: Subject, link: TableLink, from: State, to: State): SqlStatement[] {
  const [former, main] = [from, to].map((state) => readText(state, link.shownIn.own?.id ?? ''));
  const [present, wanted] = [from, to].map((state) => listPartners(link, state)) as [string[], string[]];
  const lost = present.filter((partner) => !wanted.includes(partner));
  const added = wanted.filter(
    (partner) => !present.includes(partner) || (partner === main && main !== former),
  );
  return [
    ...lost.flatMap((relatedId) =>
      buildDeleteRelationship(model, link, { id, relatedId }, { shown: ['own'] }),
    ),
    ...added.flatMap((relatedId) =>
      buildSqlReplaceRelationship(
        model,
        link,
        { id, relatedId },
        { isMain: relatedId === main, shown: ['own'] },
      ),
    ),
  ];
}
