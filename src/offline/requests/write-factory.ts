/*
 * Turns a requested change to a record or a link into a write for the queue. Each write bundles
 * functions over the same values: `send` puts the change to the server, `keep` brings the device's
 * copies in line after the server's answer, and `writeHere` makes the change on the device
 * instead. Building a write runs none of them. New records get their ids at that moment, so
 * whichever function runs later names the same record. Flags mark the writes that belong on the
 * device only and those that affect a whole series.
 */
import { pick } from 'lodash-es';
import { logError } from '../../app/logger';
import type {
  QueryParams,
  RelationshipPath,
  RequestMethod,
  RequestOptions,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { hasValueOf, isWhole } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { existsByItself } from '../../framework/records/parts';
import { listFieldsNaming } from '../../framework/records/relations/module-links';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import type { LinkPath, OfflineStorage } from '../storage/offline-storage';
import type { Write } from './write-queue';

type Identified = Attributes & { id: string };

type WriteMethod = Exclude<RequestMethod, 'read'>;

interface Target {
  query: QueryParams;
  options?: RequestOptions;
}

/** Gives a new record its id before the first attempt, so that a repeated request creates the same record. */
function withIds(values: Attributes): Identified {
  const named = Object.entries(values).map(([name, value]) => [name, withNestedIds(value)]);
  // The id comes last, so a given one is kept and only a missing one is generated.
  return { ...Object.fromEntries(named), id: values.id ?? generateUUID() };
}

/** Records that a form creates through a link get an id too. A file takes the id that it was uploaded under. */
function withNestedIds(value: unknown): unknown {
  // A value without a list of records to create is returned as it is, so plain fields and other
  // link changes pass through.
  const { create } = membersOf(value);
  if (!Array.isArray(create)) return value;
  // This calls back into `withIds`, so records nested deeper get their ids as well.
  const records = create.map((record: Attributes & { filename_guid?: string }) =>
    withIds({ ...record, id: record.filename_guid || record.id }),
  );
  // Builds a new object instead of changing the caller's value, and keeps the link's other members
  // beside the new list.
  return { ...membersOf(value), create: records };
}

/** Files that wait on the device must be sent before the record that lists them. */
function namesWaitingFile(values: Attributes): boolean {
  return Object.values(values).some((value) => {
    const { create } = membersOf(value);
    return Array.isArray(create) && create.some((file) => membersOf(file).fsEntry);
  });
}

/** The user couldn't see what the change replaces, so it has to be compared with what the server has. */
function isUnseen(module: string, values: Attributes, { seen, isFixed }: RequestOptions = {}): boolean {
  // Nothing is unseen if the caller didn't say what was shown, if the change is marked as fixed,
  // or if the whole record was known.
  if (!seen || isFixed || isWhole(seen)) return false;
  // Names without a field definition are dropped here, so they can't make a change count as
  // unseen.
  const fields = Object.keys(values).flatMap((name) => app.metadata.getField({ module, name }) ?? []);
  const others = fields.filter((field) => field.type !== 'link' && !isCalculatedByServer(field));
  // One unknown field is enough. If a phone number and a name are changed, but only the name was
  // known before, the whole write stays on the device.
  return others.some(({ name }) => !hasValueOf(seen, name));
}

/** Creates the writes for the queue: what each changes on the device and on the server. */
export class WriteFactory {
  readonly #storage: OfflineStorage;

  constructor(storage: OfflineStorage) {
    this.#storage = storage;
  }

  /** Values without an id belong to a new record. */
  ofRecord(method: WriteMethod, module: string, values: Attributes, target: Target): Write {
    const { id } = values;
    if (method === 'delete') return this.#delete(module, id ?? '', target);
    // An update without an id falls through to a create, which then generates one.
    return method === 'update' && id
      ? this.#update(module, withIds(values), target)
      : this.#create(module, values, target);
  }

  #create(module: string, given: Attributes, { query, options }: Target): Write {
    // The ids must be fixed before the functions below are made. If `send` generated them, a
    // second attempt would create a second record.
    const values = withIds(given);
    return {
      subject: values,
      isOnlyForDevice: namesWaitingFile(values),
      send: (server, callbacks) => server.records('create', module, values, query, callbacks, options),
      keep: (answer) =>
        this.#keepNew(module, values.id, () =>
          this.#keep(module, { id: values.id, ...answer }, { isWhole: true }),
        ),
      writeHere: ({ changes }) => changes.create(module, values),
    };
  }

  #update(module: string, values: Identified, { query, options }: Target): Write {
    const isForSeries = Boolean(query.all_recurrences);
    return {
      subject: values,
      isOnlyForDevice: namesWaitingFile(values) || isUnseen(module, values, options),
      series: isForSeries ? { module, id: values.id } : undefined,
      // The query goes to the server unchanged, so it also learns there whether the whole series
      // is meant.
      send: (server, callbacks) => server.records('update', module, values, query, callbacks, options),
      // Besides the answer itself, the changed values are passed on to other copies. For a series,
      // the stored recurrences are removed except for the first, since their values are outdated
      // now.
      keep: (answer) =>
        Promise.all([
          this.#keep(module, { id: values.id, ...answer }),
          this.#storage.copies.passOn(module, values),
          isForSeries &&
            this.#storage.copies.deleteRecurrenceRecords(module, values.id, { keepsFirst: true }),
        ]),
      writeHere: ({ changes }) =>
        changes.update(module, values, { isForSeries, ...pick(options, 'seen', 'isFixed') }),
    };
  }

  #delete(module: string, id: string, { query, options }: Target): Write {
    const isForSeries = Boolean(query.all_recurrences);
    return {
      subject: id,
      series: isForSeries ? { module, id } : undefined,
      send: (server, callbacks) => server.records('delete', module, { id }, query, callbacks, options),
      // Here the whole series goes, including its first record, unlike after an update.
      keep: () =>
        isForSeries
          ? this.#storage.copies.deleteRecurrenceRecords(module, id)
          : this.#storage.copies.remove(module, [id], { isChange: true }),
      writeHere: ({ changes }) => changes.delete(module, id, { isForSeries }),
    };
  }

  favorite(module: string, id: string, flag: boolean, options?: RequestOptions): Write {
    return {
      subject: id,
      send: (server, callbacks) => server.favorite(module, id, flag, callbacks, options),
      // The id follows the answer's values, so the record is stored under the requested id
      // whatever the answer contains.
      keep: (answer) => this.#keep(module, { ...answer, id }),
      writeHere: ({ changes }) => changes.favorite(module, id, flag),
    };
  }

  follow(module: string, id: string, flag: boolean, options?: RequestOptions): Write {
    return {
      subject: id,
      send: (server, callbacks) => server.follow(module, id, flag, callbacks, options),
      // The answer isn't used: the requested flag is stored as the new state.
      keep: () => this.#keep(module, { id, following: flag }),
      writeHere: ({ changes }) => changes.follow(module, id, flag),
    };
  }

  /** Creates a record through a link of another one. */
  createRelated(path: LinkPath, relatedModule: string, given: Attributes, { query, options }: Target): Write {
    const values = withIds(given);
    const target = { id: path.id, link: path.link, related: values };
    return {
      subject: target,
      isOnlyForDevice: namesWaitingFile(values),
      send: (server, callbacks) =>
        server.relationships('create', path.module, target, query, callbacks, options),
      // The answer holds two records. The new one is stored as whole and behind its link, and it
      // is also noted as last viewed.
      keep: (answer) =>
        this.#keepNew(relatedModule, values.id, () =>
          this.#keepPair(path, relatedModule, answer, { isWhole: true }),
        ),
      writeHere: ({ changes }) => changes.createRelated(path, values),
    };
  }

  /** Links two records, changes the fields of their link, or unlinks them. */
  ofLink(
    method: WriteMethod,
    { owner: path, relatedModule, relatedId }: { owner: LinkPath; relatedModule: string; relatedId: string },
    values: Attributes,
    { query, options }: Target,
  ): Write {
    const target: RelationshipPath = { id: path.id, link: path.link, relatedId, related: values };
    // These are only prepared. The write takes the one for its method, and the queue decides
    // whether it runs.
    const writesHere: Record<WriteMethod, Write['writeHere']> = {
      create: ({ changes }) => changes.link(path, relatedId, values),
      update: ({ changes }) =>
        changes.updateRelated(path, { ...values, id: relatedId }, pick(options, 'seen', 'isFixed')),
      delete: ({ changes }) => changes.unlink(path, relatedId),
    };
    // Only an update can be held back for unseen values, since creating or removing a link isn't
    // checked against them.
    return {
      subject: target,
      isOnlyForDevice: method === 'update' && isUnseen(relatedModule, values, options),
      send: (server, callbacks) =>
        server.relationships(method, path.module, target, query, callbacks, options),
      keep: (answer) => {
        // The server has saved the record itself: it had left the link, or the user may not see the other one.
        const isItself = method === 'update' && existsByItself(relatedModule) && !answer.record;
        // An answer may lack the owner's record although the related record still names the owner
        // in one of its fields. Then the link counts as intact and isn't removed.
        const isLinked =
          listFieldsNaming(relatedModule, membersOf(answer.related_record), path.id).length > 0;
        const isUnlinked = method === 'delete' || (isItself && !isLinked);
        // Without an owner, `#keepPair` stores the related record by itself. Passing the path
        // after an unlink would store the link again.
        const owner = isUnlinked || isItself ? undefined : path;
        // If the record had already left its link, the unlinking isn't marked as a change, because
        // the user only edited fields. The owner's module is passed separately, as `owner` may be
        // undefined here.
        return Promise.all([
          method === 'create' && this.#storage.copies.link(path, relatedId),
          isUnlinked && this.#storage.copies.unlink(path, relatedId, { isChange: !isItself }),
          this.#storage.copies.passOn(relatedModule, { ...values, id: relatedId }),
          this.#keepPair(owner, relatedModule, answer, { module: path.module }),
        ]);
      },
      writeHere: writesHere[method],
    };
  }

  /** The user doesn't wait until the new record is also among those that they viewed last. */
  async #keepNew(module: string, id: string, keep: () => Promise<void>): Promise<void> {
    // The record must be stored before it is noted as viewed. The noting isn't awaited and its
    // failure is only logged, so it can't make a successful write fail.
    await keep();
    this.#storage.records.updateLastViewed([{ module, id }]).catch(logError);
  }

  /** Stores the record from an answer. */
  async #keep(module: string, record: Attributes, { isWhole = false } = {}): Promise<void> {
    const { copies } = this.#storage;
    // The new values can cost the user their access, for example after a reassignment. Then the
    // device's copy is removed instead of updated, and no update is announced.
    if (!app.acl.hasAccessToModel('access', app.data.createBean(module, record))) {
      await copies.remove(module, [String(record.id)]);
      return;
    }
    // The answer may hold only some fields, so it is saved as partial.
    await copies.saveRecords({ module, records: [record], isWhole, isChange: true, isPartial: true });
    // Triggered after saving, so that a listener that reads from the device finds the new values.
    app.events.trigger('offline:data:updated', { isCollection: false, action: 'update', module });
  }

  /** Stores both records of an answer about a link, and the link itself if it still exists. */
  async #keepPair(
    owner: LinkPath | undefined,
    relatedModule: string,
    { record, related_record }: Record<string, unknown>,
    { module = owner?.module ?? '', isWhole = false } = {},
  ): Promise<void> {
    const { copies } = this.#storage;
    const related = { module: relatedModule, records: [membersOf(related_record)], owner, isWhole };
    // The two records are saved side by side. Only the related one carries the owner and the mark
    // for whole records, because the link is stored with it.
    await Promise.all([
      copies.saveRecords({ module, records: [membersOf(record)], isChange: true }),
      copies.saveRecords({ ...related, isChange: true, isPartial: true }),
    ]);
  }
}
