import { difference, isEqual, mapValues, pick, uniqBy } from 'lodash-es';
import { DISCOUNT } from '../../../framework/records/amounts';
import { mergeLists, withCompanions } from '../../../framework/records/record-versions';
import { readText } from '../../sql/column-values';
import { buildSqlUpdateChildren, selectPartners } from '../../sql/link-statements';
import { isLinkRow, isSeriesMark, type LogRow, type RecordReference, SyncActions } from '../../sql/log-row';
import {
  changePairs,
  describeLinkChange,
  listPairTables,
  listRelated,
  merge,
  readSide,
  type State,
  type Subject,
  showNext,
  toState,
} from '../log/record-state';
import { isAbout, listFields } from '../log/waiting-changes';
import { convertColumns, listAmounts, listCalculatedAmounts, repeatAmounts } from '../values/amounts';
import { calculateAgain, listResults } from '../values/calculated-values';
import { composeNames } from '../values/composed-names';
import type { LogUpdate } from './log-update';
import { passOnAgain } from './pass-on';

/*
 * After a change is undone, the device shows what it would show if only the others had ever been made. The log knows the
 * values before each change, so the others are made again, from the values before the first one of all.
 */

/** A change, with its record before and after it. */
interface Moment {
  row: LogRow;
  before: State;
  after: State;
}

/** Makes the remaining changes of a record again. `former` are the rows of the log before some were removed. */
export async function replay(
  update: LogUpdate,
  { module, id }: RecordReference,
  former: LogRow[],
): Promise<void> {
  const { model } = update.session;
  const { table, stored } = await update.findStored(module, id);
  if (!table || !stored) return;
  const subject: Subject = { model, table, id, names: new Map() };
  const start = await findStart(update, subject, { ...stored }, former);
  const then = play(former, start, (row, state) =>
    merge(subject, row, state, readSide(subject, row, 'after')),
  );
  const originals = new Map(then.map((moment) => [moment.row._tx_uid, moment]));
  const now = play(update.waiting.rows, start, (row, state) =>
    repeat(subject, row, state, originals.get(row._tx_uid)),
  );
  for (const moment of now) {
    const row = rebase(subject, moment, originals.get(moment.row._tx_uid));
    if (!isEqual(row, moment.row)) update.change(row);
  }

  const [shown, wanted] = [then.at(-1)?.after ?? start, now.at(-1)?.after ?? start];
  const changed = table.columns.filter((column) => shown[column] !== wanted[column]);
  const values = pick(wanted, changed);
  const restored = { ...stored, ...composeNames(table, { ...stored, ...values }, changed), ...values };
  const isLacking = changed.some((column) => restored[column] === null);
  const isSent = !update.waiting.hasChanged(id);
  const date = isSent ? restored.date_modified : restored._client_date_modified;
  update.add(
    ...table.write(
      { ...restored, _client_date_modified: date ?? null, ...(isLacking && { _is_whole: 0 }) },
      stored,
    ),
    ...(restored.name !== stored.name
      ? buildSqlUpdateChildren(model, module, id, readText(restored, 'name'))
      : []),
    ...listPairTables(subject).flatMap((link) => changePairs(subject, link, shown, wanted)),
  );
}

function play(rows: LogRow[], start: State, change: (row: LogRow, state: State) => State): Moment[] {
  let after = start;
  return rows.map((row) => {
    const before = after;
    after = change(row, before);
    return { row, before, after };
  });
}

/** The record before the first change. Also reads the names of all partners that it has had. */
async function findStart(update: LogUpdate, subject: Subject, stored: State, rows: LogRow[]): Promise<State> {
  const links = listPairTables(subject);
  const partners = await update.session.read(links.map((link) => selectPartners(link, subject.id)));
  const present = Object.assign(stored, ...links.map((link, index) => toState(link, partners[index] ?? [])));
  const sides = rows.flatMap((row) => [readSide(subject, row, 'before'), readSide(subject, row, 'after')]);
  const related = [present, ...sides].flatMap((state) => listRelated(subject, state));
  for (const { module, id } of uniqBy(related, ({ module, id }) => `${module} ${id}`)) {
    const partner = await update.findStored(module, id);
    const name = readText(partner.stored ?? {}, 'name');
    if (name) subject.names.set(id, name);
  }
  const befores = rows.map((row) => readSide(subject, row, 'before'));
  const start = Object.assign(present, ...befores.reverse());
  for (const link of links) {
    showNext(subject, link, start);
    const shown = readText(start, link.shownIn.own?.id ?? '');
    if (shown) Object.assign(start, toState(link, [{ id: shown }]));
  }
  return start;
}

/**
 * Makes a change again, possibly on top of other values. A parent keeps its module, and an amount its currency. What was
 * only sent together with the changed values, such as the other time or the type of a series, follows the record, and what
 * the device had calculated is calculated again. Totals of other records only get the present currency here. They are added
 * up later.
 */
function repeat(subject: Subject, row: LogRow, state: State, original?: Moment): State {
  // Others may have closed or moved the line item, or no longer do.
  const passed = passOnAgain(subject, row, state, original?.before);
  if (passed) return passed.item;
  // A change of another record may have been made through a link of this one.
  const isOwn = row._tx_bean_id === subject.id;
  if (!original || !isOwn || row._tx_action !== SyncActions.UPDATE) {
    return merge(subject, row, state, readSide(subject, row, 'after'));
  }
  const { before, after } = original;
  const fields = listFields(row._tx_updated_fields).filter((name) => !isSeriesMark(row, name));
  const changed = fields.filter((name) => before[name] !== after[name]);
  const results = listResults(subject.table, fields, after);
  const totals = listCalculatedAmounts(subject.table, changed, before, after);
  const entered = difference(
    fields,
    totals,
    difference(withCompanions(changed, listAmounts(subject.table, after)), changed, DISCOUNT),
    results.map(({ name }) => name),
  );
  const parents = subject.table.fields.filter(({ id_name = '' }) => entered.includes(id_name));
  const modules = parents.flatMap(({ type_name = [] }) => type_name);
  const amounts = repeatAmounts(subject.table, { entered, before, after, present: state });
  const lists = repeatLists(subject, entered, { before, after, present: state });
  const repeated = merge(subject, row, state, { ...pick(after, entered, modules), ...amounts, ...lists });
  const converted = convertColumns(subject.table, totals, after, repeated);
  return calculateAgain(subject.table, results, { ...repeated, ...converted });
}

/** Each change of a list has the whole list. It only adds and removes its own entries, such as a tag, again. */
function repeatLists(
  { table }: Subject,
  entered: string[],
  { before, after, present }: Record<'before' | 'after' | 'present', State>,
): State {
  const changed = entered.filter((name) => before[name] !== present[name]);
  const read = (state: State) =>
    mapValues(pick(after, changed), (_value, name) => table.toValue(name, state[name] ?? null) || []);
  const lists = mergeLists({
    own: table.toValues(pick(after, changed)),
    server: read(present),
    seen: [read(before)],
  });
  return mapValues(lists, (list, name) => table.toColumn(name, list) ?? null);
}

/** The change with the values that it now starts from, and with those that have become part of it. */
function rebase(subject: Subject, { row, before, after }: Moment, original?: Moment): LogRow {
  const { table, id } = subject;
  const passed = passOnAgain(subject, row, before, original?.before);
  if (passed && !isLinkRow(row)) return { ...row, _tx_updated_fields: passed.changes };
  if (!original || !isAbout(row, id)) return row;
  if (isLinkRow(row)) {
    const isSame = isEqual(before, original.before);
    return isSame ? row : { ...row, _tx_updated_fields: describeLinkChange(subject, row, before) };
  }
  const { _tx_updated_fields: fields, _tx_action: action } = row;
  const isWhole = action === SyncActions.CREATE || action === SyncActions.DELETE;
  if (row._tx_bean_id !== id || isWhole || !fields) return row;
  const [start, end] = [before, after].map((state) => table.toRecord(pick(state, table.columns), true));
  const names = table.columns.filter((name) => name in fields || before[name] !== after[name]);
  const changes = names.map((name) => {
    const isNew = !(name in fields);
    const hasOtherStart = isNew || before[name] !== original.before[name];
    const { calculated } = table.field(name) ?? {};
    const change = {
      ...fields[name],
      ...(hasOtherStart && { before: start?.[name] ?? null }),
      ...(hasOtherStart && before[name] === null && !calculated && { isUnknown: true }),
      ...((isNew || after[name] !== original.after[name]) && { after: end?.[name] ?? null }),
      ...(isNew && calculated && { isLeftToServer: true }),
    };
    return [name, change];
  });
  return { ...row, _tx_updated_fields: { ...fields, ...Object.fromEntries(changes) } };
}
