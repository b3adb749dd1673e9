import { intersection, isNull, omit, omitBy, pick } from 'lodash-es';
import { createRefusal } from '../../../framework/api/http-error';
import { app } from '../../../framework/app';
import type { FileVersion } from '../../../framework/records/documents/file-version';
import { hasValueOf } from '../../../framework/records/known-values';
import type { Attributes } from '../../../framework/records/model';
import { findNews, withCompanions } from '../../../framework/records/record-versions';
import { generateUUID, getTimestamp } from '../../../framework/utils';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../../sql/link-statements';
import { type End, findShowingEnd, getShownColumns, type Link } from '../../sql/links';
import {
  type FieldChange,
  type FieldChanges,
  isMark,
  isServerFault,
  type LogRow,
  NO_ERROR,
  noteVersion,
  type RecordReference,
  type RecordRow,
  renew,
  type SyncAction,
  SyncActions,
} from '../../sql/log-row';
import { insertTransaction, updateTransaction } from '../../sql/log-statements';
import type { ModuleTable } from '../../sql/module-table';
import { updateLastViewed } from '../../sql/view-statements';
import { getFormerFile, getNewFile } from '../log/changed-files';
import { completeRecord, markDeletedSeries } from '../log/new-records';
import { listAffected, listChoices } from '../log/partner-choices';
import { describeTransaction } from '../log/storage-events';
import { takeField } from '../log/take-field';
import { fileEntryOf, WaitingChanges } from '../log/waiting-changes';
import type { FilePlace, LinkPath, UpdateOptions } from '../offline-storage';
import { keepAttachments, listFormerIds } from '../records/attachments';
import { findHolder, listOnlyPartners } from '../records/related-fields';
import { SqlStoredRecords } from '../records/sql-stored-records';
import { writeRow } from '../records/store-copy';
import type { StorageSession } from '../storage-session';
import { listAmounts } from '../values/amounts';
import { SERVER_DATES } from '../values/field-changes';
import { listPassingFields, passOn } from './pass-on';
import { type RecordChange, type WorkedOutChange, workOutChange } from './work-out-change';

/** Records that a form adds to a link, creates through it, or removes from it. */
interface LinkDelta {
  add?: (Attributes | string)[];
  create?: Attributes[];
  delete?: (Attributes | string)[];
}

export interface WriteOptions {
  /** The server may have the change, because only its answer was lost. */
  wasSent?: boolean;
}

/** One change by the user with everything that follows from it. All statements and log rows are written together. */
export class LocalWrite {
  readonly ts = getTimestamp();
  readonly #session: StorageSession;
  readonly #wasSent: boolean;
  readonly #statements: SqlStatement[] = [];
  readonly #rows: LogRow[] = [];
  #losesFiles = false;

  constructor(session: StorageSession, { wasSent = false }: WriteOptions = {}) {
    this.#session = session;
    this.#wasSent = wasSent;
  }

  add(...statements: SqlStatement[]): void {
    this.#statements.push(...statements);
  }

  /** Writes everything, then announces the new log rows. Returns the results of the given reads. */
  async carryOut(reads: SqlStatement[] = []): Promise<SqlRow[][]> {
    const writes = [...this.#statements, ...this.#rows.map(insertTransaction)];
    if (!writes.length) return this.#session.read(reads);
    const answers = await this.#session.write([...writes, ...reads]);
    for (const row of this.#rows) {
      app.events.trigger('offline:tx:create', { txOptions: describeTransaction(row) });
    }
    if (this.#losesFiles) await this.#session.clearFiles();
    return answers.slice(writes.length);
  }

  /** Creates a record, through a link if a path is given, and returns its id. */
  async create(module: string, values: Attributes, path?: LinkPath): Promise<string> {
    const id = values.id ?? generateUUID();
    const table = this.#session.model.table(module);
    if (table) await this.change(table, { action: SyncActions.CREATE, values: { ...values, id }, path });
    else this.#log(SyncActions.CREATE, { module, id }, toChanges(values), path);
    if (path) this.#addLink(path, id, values);
    await this.#changeLinks(module, id, values);
    return id;
  }

  /** Updates a record. Logs nothing when no value is different. */
  async update(
    module: string,
    values: Attributes & { id: string },
    options?: UpdateOptions & Pick<RecordChange, 'path'>,
  ): Promise<void> {
    await this.change(this.#session.table(module), { action: SyncActions.UPDATE, values, ...options });
    await this.#changeLinks(module, values.id, values);
  }

  /** Writes the new values of a record, without its links. */
  async change(table: ModuleTable, change: RecordChange): Promise<void> {
    const { values, seen } = change;
    const { stored, waiting } = await this.#find(table, values.id);
    if (stored && seen) await this.#compare(table, { given: values, seen, stored });
    const result = await workOutChange(this.#session, table, change, { stored, ts: this.ts });
    if (!result) return;
    // If the device lacks the record, its star alone would look like a new record without any values.
    if (stored || !isMark({ _tx_action: change.action }))
      this.add(...writeRow(this.#session.model, table, result.row, stored));
    const { changes, statements } = await passOn(this.#session, {
      _tx_bean_module: table.name,
      _tx_bean_id: values.id,
      _tx_updated_fields: result.changes,
    });
    this.add(...statements);
    await this.#logChange(table, change, { ...result, changes }, waiting);
  }

  /** Logs the changed fields, with what the server has refused so far. A file has a row of its own. */
  async #logChange(
    table: ModuleTable,
    { action, values: { id }, path, file }: RecordChange,
    { changes, attachments, isNew }: WorkedOutChange,
    waiting: WaitingChanges,
  ): Promise<void> {
    const record = { module: table.name, id };
    const fileField = file?.field ?? table.attachments?.field ?? '';
    const others = omit(changes, fileField);
    const creation = action === SyncActions.UPDATE ? waiting.findFailedCreate(id) : undefined;
    const failed = waiting.rows.filter((row) => row !== creation && isServerFault(row));
    this.add(...failed.map((row) => updateTransaction(renew(row))));
    this.#session.reconsider(id);
    if (creation) await this.#correct(creation, others);
    else if (isNew || Object.keys(others).length) {
      this.#log(isNew || action !== SyncActions.CREATE ? action : SyncActions.UPDATE, record, others, path);
    }
    // A running upload may still fail because the server lacked the record. That doesn't concern changes with new ids.
    if (isNew) this.#renew(waiting.rows.filter((row) => row._tx_bean_id === id));
    const ofFile = changes[fileField];
    if (ofFile) this.#logFile(waiting, record, fileField, ofFile, file?.name);
    if (table.attachments && changes[table.attachments.field]) {
      this.add(...keepAttachments(table, id, attachments));
      this.#losesFiles = true;
    }
  }

  /**
   * The server doesn't have the new record, so the corrections are sent with it. Only a partner that other changes have chosen or
   * removed is sent after those, because the last choice counts. So is what the line items of a new deal get, which follow it.
   */
  async #correct(creation: RecordRow, changes: FieldChanges): Promise<void> {
    const { model } = this.#session;
    const choices = listChoices(model, { ...creation, _tx_updated_fields: changes });
    const rows = choices.length ? (await WaitingChanges.all(this.#session)).without([creation]).rows : [];
    const affected = rows.flatMap((row) => listAffected(model, row));
    const partners = choices
      .filter(
        ({ own, before, after, takenFrom }) => intersection([own, before, after, takenFrom], affected).length,
      )
      .flatMap(({ link }) => getShownColumns(link, 'own'));
    const late = [...partners, ...listPassingFields(changes)];
    this.add(updateTransaction(completeRecord(model, creation, omit(changes, late))));
    const record = { module: creation._tx_bean_module, id: creation._tx_bean_id };
    if (late.length) this.#log(SyncActions.UPDATE, record, pick(changes, late));
  }

  /** Refuses a change of values that somebody else has changed since the user has seen them. */
  async #compare(
    table: ModuleTable,
    { given, seen, stored }: { given: Attributes; seen: Attributes; stored: SqlRow },
  ): Promise<void> {
    const record = omitBy(await new SqlStoredRecords(this.#session).complete(table.name, stored), isNull);
    const names = withCompanions(Object.keys(given), listAmounts(table, record));
    const known = pick(record, intersection(names, Object.keys(seen)));
    if (findNews(seen, known, (name) => table.field(name)?.type).length) throw createRefusal(409, { record });
  }

  /** Hides the record until the server has deleted it. */
  async delete(module: string, id: string, isForSeries = false): Promise<void> {
    const table = this.#session.table(module);
    const stored = await this.#findStored(table, id);
    if (stored?._deleted) return;
    this.#session.reconsider(id);
    if (stored) this.add(...table.write({ ...stored, _deleted: 1 }, stored));
    this.#log(SyncActions.DELETE, { module, id }, isForSeries ? markDeletedSeries(stored) : null);
  }

  /** Links a record to another one. */
  async link(path: LinkPath, relatedId: string, values: Attributes = {}): Promise<void> {
    const { link, related } = this.#describe(path, relatedId);
    const before = link ? await this.#findShown(link, { own: path.id, related: relatedId }) : null;
    const only = listOnlyPartners(this.#session.model, path.module).find((each) => each.link === link);
    const takenFrom = only && (await findHolder(this.#session, only, relatedId));
    const former = { before: before ?? null, ...(before === undefined && { isUnknown: true }) };
    this.#log(
      SyncActions.LINK,
      related,
      { ...former, after: related, ...(takenFrom && { takenFrom }) },
      path,
    );
    this.#addLink(path, relatedId, values);
    // Fields of the relationship itself, such as a contact's role, are sent as a change of the related record.
    const ofPair = link?.type === 'table' ? pick(values, Object.values(link.extraColumns)) : {};
    if (Object.keys(ofPair).length) this.#log(SyncActions.UPDATE, related, toChanges(ofPair), path);
  }

  async unlink(path: LinkPath, relatedId: string): Promise<void> {
    const { link, related } = this.#describe(path, relatedId);
    const shown = link ? await this.#findShown(link, { own: path.id, related: relatedId }) : null;
    const isMain = !shown || [path.id, relatedId].includes(shown.id);
    const change = { before: related, after: null, ...(!isMain && { partnerWas: 'other' as const }) };
    this.#log(SyncActions.UNLINK, related, change, path);
    if (link)
      this.add(
        ...buildDeleteRelationship(this.#session.model, link, { id: path.id, relatedId }, { ts: this.ts }),
      );
  }

  view(module: string, id: string): void {
    this.add(...updateLastViewed([{ module, id, time: this.ts }]));
  }

  async #findStored(table: ModuleTable, id: string): Promise<SqlRow | undefined> {
    const [[row] = []] = await this.#session.read(table.select([id]));
    return row;
  }

  /** The stored row, and the record's waiting changes. */
  async #find(table: ModuleTable, id: string): Promise<{ stored?: SqlRow; waiting: WaitingChanges }> {
    return {
      stored: await this.#findStored(table, id),
      waiting: await WaitingChanges.of(this.#session, [id]),
    };
  }

  /** Logs the file of a record that isn't created yet, and returns the id of the log row. */
  holdFile({ module, id, field }: FilePlace, file: FileVersion, fileName: string): string {
    const files = { before: { name: '' }, after: file };
    return this.#log(
      SyncActions.UPDATE,
      { module, id },
      {
        [field]: { before: null, after: file.name, files },
        [fileEntryOf(field)]: { before: null, after: fileName },
      },
    );
  }

  /** Lets changes be sent anew. */
  #renew(rows: LogRow[]): void {
    const renewed = rows.map((row) => ({ ...row, _tx_uid: generateUUID() }));
    this.add(...renewed.map((row, index) => updateTransaction(row, rows[index]?._tx_uid)));
  }

  #log(
    action: SyncAction,
    record: { module: string; id: string },
    changes: LogRow['_tx_updated_fields'],
    path?: LinkPath,
  ): string {
    // Extensions aren't always typed.
    if (!record.id) throw new Error("A change needs its record's id");
    const row = {
      _tx_uid: generateUUID(),
      _tx_action: action,
      _tx_ts: getTimestamp(undefined, { msecPrecision: true }),
      _tx_bean_id: record.id,
      _tx_bean_module: record.module,
      _tx_related_id: path?.id ?? null,
      _tx_related_module: path?.module ?? null,
      _tx_updated_fields: changes,
      _tx_link: path?.link ?? null,
      _tx_sent: null,
      ...NO_ERROR,
    };
    // The callers pass the changes that belong to the action.
    const logged = row as LogRow;
    this.#rows.push(this.#wasSent ? { ...logged, _tx_sent: noteVersion(logged) } : logged);
    if (!this.#wasSent) this.#session.unsent.add(row._tx_uid);
    return row._tx_uid;
  }

  /** Only the newest file of a field is sent, so earlier rows lose theirs. */
  #logFile(
    waiting: WaitingChanges,
    record: { module: string; id: string },
    field: string,
    change: FieldChange,
    fileName?: string,
  ): void {
    const { statements, former } = takeField(waiting.rows, record.id, field);
    const [first = change] = former;
    const { after, files } = change;
    const formerFiles = files
      ? former.flatMap((each) => [...(each.formerFiles ?? []), getNewFile(each)])
      : [];
    const formerIds = listFormerIds(former, after);
    this.add(...statements);
    this.#log(SyncActions.UPDATE, record, {
      [field]: {
        before: first.before,
        after,
        ...(first.isUnknown && { isUnknown: true }),
        ...(files && { files: { ...files, before: getFormerFile(first) } }),
        ...(formerFiles.length > 0 && { formerFiles }),
        ...(formerIds.length > 0 && { formerIds }),
      },
      ...(fileName && { [fileEntryOf(field)]: { before: null, after: fileName } }),
    });
  }

  #addLink(path: LinkPath, relatedId: string, related: Attributes): void {
    const { link } = this.#describe(path, relatedId);
    if (link)
      this.add(
        ...buildSqlReplaceRelationship(
          this.#session.model,
          link,
          { id: path.id, relatedId },
          { ts: this.ts, related },
        ),
      );
  }

  /** The stored link, and the record at its other end. The device may store only one of the two modules. */
  #describe({ module, link }: LinkPath, id: string) {
    const stored = this.#session.model.link(module, link);
    const relatedModule = stored?.relatedModule ?? this.#session.model.relatedModule(module, link);
    return { link: stored, related: { module: relatedModule, id } };
  }

  /** The partner that one of the two records shows before it gets the other one. Undefined if the device doesn't know it. */
  async #findShown(link: Link, ids: Record<End, string>): Promise<RecordReference | null | undefined> {
    const end = findShowingEnd(link);
    const [id = '', name = ''] = end ? getShownColumns(link, end) : [];
    if (!end || !id) return null;
    const modules = { own: link.module, related: link.relatedModule };
    const row = await this.#findStored(this.#session.table(modules[end]), ids[end]);
    if (!row) return null;
    const partnerId = readText(row, id);
    if (!partnerId) return hasValueOf(row, id) ? null : undefined;
    const [role] = link.type === 'column' ? Object.keys(link.roles) : [];
    const module = role ? readText(row, role) : modules[end === 'own' ? 'related' : 'own'];
    return { module, id: partnerId, name: readText(row, name) };
  }

  /** Applies the link changes in the values: first the new links, then the removed ones, then the new records. */
  async #changeLinks(module: string, id: string, values: Attributes): Promise<void> {
    const { fields = {} } = this.#session.model.metadata.modules?.[module] ?? {};
    for (const [link, value] of Object.entries(values)) {
      const isList = link === this.#session.model.table(module)?.attachments?.link;
      if (fields[link]?.type !== 'link' || isList) continue;
      // Records hold the changes of their links in this form.
      const delta = (value ?? {}) as LinkDelta;
      const path = { module, id, link };
      for (const record of delta.add ?? []) {
        const related: Attributes = typeof record === 'string' ? { id: record } : record;
        if (related.id) await this.link(path, related.id, related);
      }
      for (const record of delta.delete ?? []) {
        const relatedId = typeof record === 'string' ? record : record.id;
        if (relatedId) await this.unlink(path, relatedId);
      }
      for (const record of delta.create ?? []) {
        await this.create(this.#describe(path, '').related.module, record, path);
      }
    }
  }
}

function toChanges(values: Attributes): FieldChanges {
  const names = Object.keys(values).filter(
    (name) => name !== 'id' && !SERVER_DATES.includes(name) && values[name] !== undefined,
  );
  return Object.fromEntries(names.map((name) => [name, { before: null, after: values[name] }]));
}
