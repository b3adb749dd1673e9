import {
  difference,
  find,
  intersection,
  isEmpty,
  isEqual,
  isNull,
  map,
  mapValues,
  omit,
  omitBy,
  pick,
  pickBy,
  uniqBy,
} from 'lodash-es';
import { app } from '../../../framework/app';
import { addInseparable } from '../../../framework/components/panel-fields';
import { DISCOUNT, mergeAmounts } from '../../../framework/records/amounts';
import {
  type FileVersion,
  getFileVersion,
  isSameFile,
} from '../../../framework/records/documents/file-version';
import { getOriginalField, isForLineItems } from '../../../framework/records/line-item-fields';
import type { Attributes } from '../../../framework/records/model';
import { existsByItself } from '../../../framework/records/parts';
import {
  isSameFieldValue,
  mergeLists,
  mergeTimes,
  TIMES,
  withCompanions,
} from '../../../framework/records/record-versions';
import { buildDeleteRelationship } from '../../sql/link-statements';
import {
  CONFLICT,
  type FieldChange,
  isFailed,
  isForSeries,
  isLinkRow,
  keepFields,
  type LogRow,
  lacksFormerValues,
  NO_ERROR,
  NO_LINK,
  NO_PLACE,
  noteCompared,
  RESTING,
  type RecordRow,
  SyncActions,
  UNANSWERED,
  UNREADABLE,
} from '../../sql/log-row';
import { updateSent } from '../../sql/log-statements';
import type { ModuleTable } from '../../sql/module-table';
import { forgetPassedOn, listPassedOn, readPassedOn } from '../log/passed-on';
import { fileEntryOf, listFields, listSentFields, WaitingChanges } from '../log/waiting-changes';
import { canCompare, findWaitingConflicts } from '../log/waiting-conflicts';
import type { StoredRecord } from '../offline-storage';
import type { PushOutcome, RefusedFields } from '../push-outcome';
import { readList } from '../records/attachments';
import { removeRecords } from '../records/remove-records';
import type { StorageSession } from '../storage-session';
import { listAmounts } from '../values/amounts';
import { calculateAgain, listResults, listSources } from '../values/calculated-values';
import { composeNames } from '../values/composed-names';
import { isDifferent, SERVER_DATES } from '../values/field-changes';
import { LogUpdate } from './log-update';
import { listLostValues } from './lost-values';
import { noteParting, pairAgain } from './only-partners';
import { takePassedOn } from './pass-on';
import { replay } from './replay';
import { rollbackTransaction } from './rollback-transaction';

type Outcome<Kind extends PushOutcome['kind']> = Extract<PushOutcome, { kind: Kind }>;
type Answer = Exclude<PushOutcome, Outcome<'later'>>;

const NOT_FOUND = 404;

const { CREATE, UPDATE, DELETE, LINK, UNLINK } = SyncActions;

/** Updates the log and the records after the server has answered a change. Returns the record if it was removed. */
export async function resolveChange(
  session: StorageSession,
  row: LogRow,
  answer: PushOutcome,
): Promise<StoredRecord | undefined> {
  const isUnclear = mayHaveArrived(answer);
  if (answer.kind === 'later') {
    if (!isUnclear) await session.write([updateSent(row, row._tx_sent)]);
    return undefined;
  }
  const update = await LogUpdate.of(session, row);
  // The user may have undone the change while it was being sent.
  const found = update.waiting.rows.find(({ _tx_uid }) => _tx_uid === row._tx_uid);
  if (!found) return undefined;
  // This attempt has its answer, but earlier ones may not.
  const current: LogRow = isUnclear ? found : { ...found, _tx_sent: row._tx_sent };
  update.waiting = update.waiting.with(current);
  const creation = isGone(row, answer) && find(update.rowsOf(row._tx_bean_id), { _tx_action: CREATE });
  if (creation) return dropNew(update, creation);
  const outcome = isLinkRow(current)
    ? answer
    : await noteLostValues(session, current, judge(current, answer));
  const errorCode = getStatus(outcome);
  let lost: StoredRecord | undefined;
  if (outcome.kind === 'accepted') await accept(update, current, outcome);
  else if (outcome.kind === 'conflict' || outcome.kind === 'compared')
    await meetConflict(update, current, outcome);
  else if (outcome.kind === 'given up') await giveUp(update, current, outcome);
  else if (outcome.kind === 'gone') lost = await leave(update, current);
  else if (errorCode) noteError(update, current, { ...outcome, status: errorCode });
  await update.carryOut();
  if (outcome.kind === 'contested') session.contested.set(current._tx_uid, outcome.record);

  if (outcome.kind === 'accepted' || outcome.kind === 'given up')
    app.events.trigger('offline:tx:success', { tx: row });
  if (errorCode) app.events.trigger('offline:tx:error', { tx: row, errorCode });
  return lost;
}

/** Whether the server may have carried out this attempt, although it hasn't said so. */
function mayHaveArrived(answer: PushOutcome): boolean {
  if (answer.kind === 'later' || answer.kind === 'unanswered' || answer.kind === 'resting')
    return !answer.isUnsent;
  return answer.kind === 'failed' && answer.status >= 500;
}

/** Whether the server has no such record, or no longer. */
function isGone({ _tx_action }: LogRow, { kind }: Answer): boolean {
  return _tx_action === DELETE ? kind === 'accepted' || kind === 'gone' : kind === 'deleted';
}

/** What else names the new record is sent without it. Returns it if the user hasn't deleted it. */
async function dropNew(update: LogUpdate, creation: LogRow): Promise<StoredRecord | undefined> {
  const { table, stored } = await update.findStored(creation._tx_bean_module, creation._tx_bean_id);
  await rollbackTransaction(update.session, creation);
  return stored && !stored._deleted ? table?.toRecord(stored, true) : undefined;
}

/** If a new record exists already, the server has carried out an earlier attempt to create it. */
function judge(row: RecordRow, answer: Answer): Answer {
  const isEarlier = answer.kind === 'conflict' && row._tx_action === CREATE;
  return isEarlier ? { kind: 'accepted', record: answer.record, isEarlier: true } : answer;
}

/** What the server has ignored stays in the list of failed changes, so that the user can copy it. */
async function noteLostValues(session: StorageSession, row: RecordRow, answer: Answer): Promise<Answer> {
  if (answer.kind !== 'accepted') return answer;
  const lost = await listLostValues(session, row, answer.record);
  const { fields, ...reason } = { fields: [], status: Number(NO_PLACE), ...answer.refused };
  return lost.length ? { ...answer, refused: { ...reason, fields: [...fields, ...lost] } } : answer;
}

function getStatus(outcome: Answer): number | undefined {
  if (outcome.kind === 'failed') return outcome.status;
  if (outcome.kind === 'accepted') return outcome.refused?.status;
  if (outcome.kind === 'given up' || outcome.kind === 'compared' || outcome.kind === 'deleted')
    return undefined;
  const statuses = {
    gone: NOT_FOUND,
    conflict: CONFLICT,
    contested: CONFLICT,
    unanswered: UNANSWERED,
    unreadable: UNREADABLE,
    resting: RESTING,
  };
  return Number(statuses[outcome.kind]);
}

async function accept(
  update: LogUpdate,
  row: LogRow,
  { record, owner, refused, isEarlier }: Outcome<'accepted'>,
): Promise<void> {
  const { _tx_bean_module: module, _tx_bean_id: id } = row;
  if (!isLinkRow(row)) forgetOlderValues(update, row, refused?.fields);
  if (refused && !isLinkRow(row)) noteError(update, keepRefused(update, row, refused), refused);
  else if (isEarlier && !isLinkRow(row)) keepCorrections(update, row, record);
  else update.end(row);
  if (isEarlier && isForSeries(row)) changeAllGuests(update, id);
  await noteParting(update, row);
  update.session.noteChange({ ...record, id });
  if (!isLinkRow(row)) {
    const passing = { ...row, _tx_updated_fields: omit(row._tx_updated_fields, refused?.fields ?? []) };
    const later = (await WaitingChanges.all(update.session)).after(row);
    update.add(...(await takePassedOn(update.session, passing, later)));
  }
  const link = update.session.model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  if (link) update.session.noteLinkChange(link, { id: row._tx_related_id ?? '', relatedId: id });
  if (row._tx_action === DELETE) {
    await removeRecord(update, module, id);
    return;
  }
  // Without the owner's part, the server has saved the record itself, because it had left the link.
  const hasLinkEnded = row._tx_action === UPDATE && owner && !owner.id;
  if (row._tx_action === UNLINK || hasLinkEnded) removePair(update, row);
  const sent = isEarlier ? [] : Object.keys(row._tx_updated_fields ?? {});
  await takeCopy(update, module, id, record, { sent });
  if (row._tx_related_id && owner?.id)
    await takeCopy(update, row._tx_related_module ?? '', row._tx_related_id, owner);
}

/**
 * Stores the record of an answer, which can have changes by other users. If the user has to decide about them, the
 * device keeps the date that it knows: the server then reports the conflict when it gets the next change.
 */
export async function takeCopy(
  update: LogUpdate,
  module: string,
  id: string,
  server: Attributes = {},
  { sent = [], isWhole = false }: { sent?: string[]; isWhole?: boolean } = {},
): Promise<void> {
  const table = update.session.model.table(module);
  const isContested = table && findWaitingConflicts(table, update.rowsOf(id), omit(server, sent)).length > 0;
  if (!isContested) {
    const waiting = table ? await continueFrom(update, table, id, server, isWhole) : {};
    await update.saveCopy(module, id, server, waiting);
    return;
  }
  // Of a new record, the device only knows the version that it has created.
  const { stored } = await update.findStored(module, id);
  const date_modified = stored?.date_modified ?? server.date_entered;
  await update.saveCopy(module, id, { ...server, date_modified });
}

/**
 * What the user has corrected in a new record since it was sent becomes a change of its own. A full phone can't note what was
 * sent: then everything that the server doesn't have may be a correction, or others may have replaced it.
 */
function keepCorrections(update: LogUpdate, row: RecordRow, server: Attributes = {}): void {
  const table = update.session.model.table(row._tx_bean_module);
  const { _tx_sent: versions } = row;
  const isOnServer = (name: string, value: unknown) =>
    isSameFieldValue(table?.field(name)?.type, value, server[name]);
  const changes = mapValues(row._tx_updated_fields ?? {}, (change, name): FieldChange => {
    if (!versions) return { ...change, before: null, isUnknown: true };
    const arrived = versions.find((version) => isOnServer(name, version[name])) ?? versions[0];
    return { ...change, before: arrived?.[name] ?? null };
  });
  const corrected = Object.keys(changes).filter((name) => {
    const { after, isLeftToServer } = changes[name] ?? {};
    if (isLeftToServer) return false;
    if (!versions) return Boolean(after) && canCompare(server[name]) && !isOnServer(name, after);
    return versions.some((version) => !isEqual(version[name], after));
  });
  if (!corrected.length) {
    update.end(row);
    return;
  }
  const names = withCompanions(corrected, table ? listAmounts(table, server) : []);
  const rest = { ...row, ...NO_ERROR, _tx_updated_fields: changes, _tx_sent: null };
  update.change(toUpdate({ ...rest, _tx_updated_fields: keepFields(rest, names) }));
}

/** The server has already created the other events of a new series, without the guests that were added since. */
function changeAllGuests(update: LogUpdate, id: string): void {
  for (const row of update.waiting.rows) {
    if (!isLinkRow(row) || row._tx_related_id !== id || row._tx_sent) continue;
    update.change({ ...row, _tx_updated_fields: { ...row._tx_updated_fields, isForSeries: true } });
  }
}

/** Drops the changes of the record's values, or of some fields, and shows the server's. */
async function giveUp(
  update: LogUpdate,
  row: LogRow,
  { record, fields }: Outcome<'given up'>,
): Promise<void> {
  const { _tx_bean_module: module, _tx_bean_id: id } = row;
  const dropping = await LogUpdate.of(update.session, row);
  const former = dropping.waiting.rows;
  const rows = dropping.rowsOf(id).filter((each): each is RecordRow => each._tx_action === UPDATE);
  for (const each of rows) {
    const names = Object.keys(each._tx_updated_fields ?? {});
    const rest = keepFields(each, fields ? difference(names, addInseparable(fields, names, module)) : []);
    if (listSentFields(rest).length) dropping.change({ ...each, _tx_updated_fields: rest });
    else dropping.end(each);
  }
  await changeOthersAgain(dropping, former, rows);
  await dropping.carryOut();
  update.waiting = dropping.waiting;
  if (fields) await takeCopy(update, module, id, record, { isWhole: true });
  else await update.saveCopy(module, id, record);
}

/** After some changes were dropped, other records get back the partners and values that these had taken or replaced. */
async function changeOthersAgain(update: LogUpdate, former: LogRow[], dropped: LogRow[]): Promise<void> {
  await pairAgain(update, former, dropped);
  for (const record of uniqBy(dropped.flatMap(listPassedOn), 'id')) await replay(update, record, former);
}

/** Ends changes that the server never gets. */
async function endUnsent(update: LogUpdate, rows: LogRow[]): Promise<void> {
  const former = update.waiting.rows;
  update.end(...rows);
  await changeOthersAgain(update, former, rows);
}

/**
 * What is left of a change when the server has the record and its other fields. What only the server calculates stays with the
 * fields that it follows from: a total with a quantity, and converted totals with their currency.
 */
function keepRefused({ session }: LogUpdate, row: RecordRow, { fields, files }: RefusedFields): RecordRow {
  const table = session.model.table(row._tx_bean_module);
  const isKept = ([name, { isLeftToServer }]: [string, FieldChange]) => {
    const sources = isLeftToServer ? ['currency_id', ...listSources(table?.field(name)?.formula)] : [name];
    return intersection(sources, fields).length > 0;
  };
  const names = Object.entries(row._tx_updated_fields ?? {})
    .filter(isKept)
    .map(([name]) => name);
  const kept = keepFields(row, names);
  const list = table?.attachments?.field ?? '';
  const sent = readList(kept[list]?.after).filter(({ id }) => !files?.includes(String(id)));
  const ofList = files && kept[list] ? { [list]: { ...kept[list], before: { records: sent } } } : {};
  const rest = { ...row, _tx_updated_fields: { ...kept, ...ofList } };
  return row._tx_action === CREATE ? toUpdate(rest) : rest;
}

/**
 * The server has a newer value of the same fields. Drop older values that were refused or still wait, unless they are also
 * for the other events of a series. What is left of a refused change can be right now.
 */
function forgetOlderValues(update: LogUpdate, row: RecordRow, refused: string[] = []): void {
  const fields = difference(listSentFields(row._tx_updated_fields), refused);
  const entered = fields.filter((name) => !row._tx_updated_fields?.[name]?.isLeftToServer);
  forgetOlder(update, row, row._tx_bean_id, { fields, entered });
  for (const { module, id, after } of listPassedOn(row)) {
    forgetOlder(update, row, id, { fields: Object.keys(after), entered: Object.keys(after) });
    const creation = find(update.rowsOf(id), { _tx_action: CREATE });
    if (!creation || isLinkRow(creation)) continue;
    // The server has refused the new line item, so it couldn't pass the values on to it.
    const values = update.session.table(module).toValues(after);
    const passed = mapValues(values, (value) => ({ before: null, after: value }));
    update.change({ ...creation, _tx_updated_fields: { ...creation._tx_updated_fields, ...passed } });
  }
}

function forgetOlder(
  update: LogUpdate,
  row: RecordRow,
  id: string,
  { fields, entered }: { fields: string[]; entered: string[] },
): void {
  for (const older of update.waiting.before(row).rows) {
    if (isLinkRow(older)) continue;
    if (intersection(entered, Object.keys(readPassedOn(older, id, 'after'))).length)
      update.change({ ...older, _tx_updated_fields: forgetPassedOn(older._tx_updated_fields, id) });
    const isOfValues = older._tx_action !== CREATE && older._tx_action !== DELETE;
    if (!isOfValues || older._tx_bean_id !== id) continue;
    if (isForSeries(older) && !isForSeries(row)) continue;
    const changes = older._tx_updated_fields ?? {};
    // What the server calculates doesn't replace a text that it can't store.
    const newer = older._tx_error === NO_PLACE ? entered : fields;
    const rest = keepFields(older, difference(Object.keys(changes), newer));
    const isCorrected = entered.some((name) => name in changes || older._tx_error_message?.includes(name));
    const renewed = isFailed(older) && isCorrected ? { ...older, ...NO_ERROR } : older;
    if (!listSentFields(rest).length) update.end(older);
    else update.change({ ...renewed, _tx_updated_fields: rest });
  }
}

/** Prepares the change to be sent again on top of the newer record, and stores that record's other fields. */
async function meetConflict(
  update: LogUpdate,
  row: LogRow,
  { kind, record, uploaded = [] }: Outcome<'conflict' | 'compared'>,
): Promise<void> {
  const table = update.session.model.table(row._tx_bean_module);
  if (!table || isLinkRow(row)) {
    await accept(update, row, { kind: 'accepted', record });
    return;
  }
  const isWhole = kind === 'compared';
  const waiting = await continueFrom(update, table, row._tx_bean_id, record, isWhole);
  const merged = update.rowsOf(row._tx_bean_id).find(({ _tx_uid }) => _tx_uid === row._tx_uid) ?? row;
  if (isLinkRow(merged)) return;
  const noted = isWhole
    ? merged
    : { ...merged, _tx_error: CONFLICT, _tx_error_count: row._tx_error_count + 1 };
  if (row._tx_action === DELETE) {
    update.change(noted);
  } else {
    const theirs = table.toRow(record);
    const fields = merged._tx_updated_fields ?? {};
    const isOpen = (name: string): boolean => {
      // An earlier attempt has set the line items, too. Others may have changed these since.
      if (row._tx_sent && isForLineItems(name)) return isOpen(getOriginalField(name));
      const former = row._tx_updated_fields?.[name]?.files?.before;
      // The user's file can have the name and size of the former one.
      if (former) return isSameFile(former, getFileVersion(record, name)) || !uploaded.includes(name);
      return !SERVER_DATES.includes(name) && isDifferent(table, name, fields[name]?.after, theirs);
    };
    const open = listFields(fields).filter(isOpen);
    const amountFields = listAmounts(table, { ...record, ...mapValues(fields, 'after') });
    const changes = keepFields(merged, [...withCompanions(open, amountFields), ...open.map(fileEntryOf)]);
    if (!open.length) {
      await accept(update, row, { kind: 'accepted', record });
      return;
    }
    const arrived = difference(listFields(fields), Object.keys(changes));
    forgetOlderValues(update, { ...merged, _tx_updated_fields: keepFields(merged, arrived) });
    update.change({ ...noted, _tx_updated_fields: changes });
  }
  await update.saveCopy(row._tx_bean_module, row._tx_bean_id, record, waiting);
}

/**
 * Lets the waiting changes of a record continue from the server's version. Each change of a list, such as the e-mail addresses,
 * sends the whole list, so it takes over what others have changed there. A change of the currency also converts the amounts that
 * others have entered, and totals are calculated again. After a whole version, no change lacks former values. Returns the lists,
 * amounts and times, which can be new. The device has the other values already, such as the partner that the user has chosen last.
 */
async function continueFrom(
  update: LogUpdate,
  table: ModuleTable,
  id: string,
  server: Attributes,
  isWhole = false,
): Promise<Attributes> {
  const { stored } = await update.findStored(table.name, id);
  const waiting: Attributes = {};
  for (const row of update.waiting.rows) {
    // The server has yet to get the new stage of a deal, and will also give it to this line item.
    Object.assign(waiting, table.toValues(readPassedOn(row, id, 'after')));
    if (isLinkRow(row) || row._tx_bean_id !== id) continue;
    const known: Attributes = { ...server, ...waiting };
    const given = row._tx_updated_fields ?? {};
    const fields = isWhole ? noteCompared(given) : given;
    const changes = pickBy(fields, (_change, name) => canCompare(known[name]));
    if (isEmpty(changes)) {
      if (isWhole && lacksFormerValues(row)) update.change({ ...row, _tx_updated_fields: fields });
      continue;
    }
    const own = mapValues(changes, 'after');
    const versions = { own, server: known, seen: [mapValues(changes, 'before')] };
    const amounts = pickBy(
      mergeAmounts(table.fields, versions),
      (amount, name) => name in own || amount !== known[name],
    );
    const entered = { ...own, ...mergeLists(versions), ...mergeTimes(versions), ...amounts };
    const names = composeNames(table, table.toRow({ ...known, ...entered }, stored), Object.keys(own));
    const merged = { ...entered, ...pick(names, Object.keys(own)) };
    const results = listResults(table, Object.keys(own), table.toRow(own, stored));
    const next = calculateAgain(table, results, table.toRow({ ...known, ...merged }, stored));
    const values: Attributes = { ...merged, ...table.toValues(pick(next, map(results, 'name'))) };
    const renewed = mapValues(values, (after, name) => ({
      ...(!(name in own) && table.field(name)?.calculated && { isLeftToServer: true }),
      ...omit(fields[name], 'isUnknown', 'isUnread'),
      ...continueFile(fields[name], getFileVersion(known, name)),
      before: known[name],
      after,
    }));
    update.change({ ...row, _tx_updated_fields: { ...fields, ...renewed } });
    Object.assign(waiting, values);
  }
  const lists = Object.keys(waiting).filter((name) => Array.isArray(waiting[name]));
  const merged = pick(waiting, lists, 'email1', listAmounts(table, {}), DISCOUNT, TIMES);
  // An unknown amount isn't an empty one: the device keeps it as it is.
  return omitBy(merged, isNull);
}

function continueFile(change: FieldChange | undefined, before: FileVersion): Pick<FieldChange, 'files'> {
  return change?.files ? { files: { ...change.files, before } } : {};
}

/** The first attempt created the record and its link on the server, but the answer was lost. */
function toUpdate(row: RecordRow): RecordRow {
  return { ...row, _tx_action: UPDATE, ...NO_LINK };
}

/**
 * A link is dropped when either of its records is deleted. New values and new records that were sent through the link
 * stay in the list of failed changes, and so does what the user has entered in a module that was removed. If only the link was
 * removed, values are sent again without it.
 */
async function leave(update: LogUpdate, row: LogRow): Promise<StoredRecord | undefined> {
  const { _tx_bean_module: module, _tx_bean_id: id, _tx_action: action } = row;
  const { table, stored } = await update.findStored(module, id);
  const isWithoutLink = isLinkRemoved(update, row);
  // The server has looked for the record itself, too.
  const isThroughLink = row._tx_related_id && !(action === UPDATE && existsByItself(module));
  if (isWithoutLink && action === LINK) {
    noteError(update, row, { status: Number(NO_PLACE) });
  } else if (isWithoutLink && !isLinkRow(row)) {
    update.change({ ...row, ...NO_LINK });
  } else if (isLinkRow(row)) {
    await endUnsent(update, [row]);
    removePair(update, row);
  } else if (isThroughLink || action === CREATE || (!table && action === UPDATE)) {
    const isRemoved = !update.session.model.metadata.modules?.[module];
    noteError(update, row, { status: isRemoved ? Number(NO_PLACE) : NOT_FOUND });
  } else if (!table && action !== DELETE) {
    update.end(row);
  } else {
    await endUnsent(update, update.rowsOf(id));
    await removeRecord(update, module, id);
    return stored && !stored._deleted ? table?.toRecord(stored, true) : undefined;
  }
  return undefined;
}

/** Whether an administrator has removed the link. For values, the module that had it can be gone, too. */
function isLinkRemoved({ session }: LogUpdate, row: LogRow): boolean {
  const { modules = {} } = session.model.metadata;
  const owner = modules[row._tx_related_module ?? ''];
  const isOpen = row._tx_related_id && modules[row._tx_bean_module] && (owner || !isLinkRow(row));
  return Boolean(isOpen) && !owner?.fields?.[row._tx_link ?? ''];
}

function noteError(
  update: LogUpdate,
  row: LogRow,
  { status, message, code }: Omit<Outcome<'failed'>, 'kind'>,
): void {
  update.change({
    ...row,
    _tx_error: String(status),
    _tx_error_count: row._tx_error_count + 1,
    _tx_error_message: message ?? null,
    _tx_error_code: code ?? null,
  });
}

/** Removes the record together with its changes. */
async function removeRecord(update: LogUpdate, module: string, id: string): Promise<void> {
  update.end(...update.rowsOf(id));
  update.add(...(await removeRecords(update.session, module, [id])));
}

function removePair(update: LogUpdate, row: LogRow): void {
  const link = update.session.model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  const pair = { id: row._tx_related_id ?? '', relatedId: row._tx_bean_id };
  if (link && !update.waiting.holdsPair(link, pair.id, pair.relatedId)) {
    update.add(...buildDeleteRelationship(update.session.model, link, pair));
  }
}
