import { mapValues, omitBy, pick } from 'lodash-es';
import { logError } from '../../app/logger';
import { askAboutConflict, askAboutUnseenValues } from '../../app/utils/ask-about-versions';
import type { Choice } from '../../app/utils/describe-choice';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { SerialQueue } from '../../framework/utils/serial-queue';
import type { ServerCalls } from '../requests/server-calls';
import { type FieldChanges, type LogRow, SyncActions } from '../sql/log-row';
import { announceUpdate } from '../storage/log/storage-events';
import { listFields } from '../storage/log/waiting-changes';
import type { OfflineStorage } from '../storage/offline-storage';
import type { NewerRecord, PushOutcome } from '../storage/push-outcome';

/** What the questions need from the executor that sends the changes. */
interface Executor {
  /** Whether the user still has to decide. */
  judge(row: LogRow, outcome: PushOutcome): Promise<PushOutcome>;
  /** Carries out what the user has decided. */
  settle(row: LogRow, outcome: PushOutcome): Promise<void>;
}

/** Asks the user about waiting changes whose values somebody else has changed, too. */
export class ConflictQuestions {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #executor: Executor;
  /** The records that the user is being asked about, or will be soon. */
  readonly #open = new Set<string>();
  /** A question must not open over another one, just where the user is about to tap. */
  readonly #turns = new SerialQueue();
  readonly #life = new AbortController();

  constructor(storage: OfflineStorage, server: ServerCalls, executor: Executor) {
    this.#storage = storage;
    this.#server = server;
    this.#executor = executor;
  }

  /** Offline mode ends. The phone's own dialogs stay open, but an answer there doesn't count. */
  close(): void {
    this.#life.abort();
  }

  /**
   * Asks once for each record, when the user has no other question, no form and no text open. The answer is for all of its
   * changes.
   */
  ask(row: LogRow, record: NewerRecord): void {
    const { _tx_bean_id: id } = row;
    if (this.#open.has(id)) return;
    this.#open.add(id);
    this.#turns.run(async () => {
      await app.interruptions.untilFree();
      const isDecided = await this.#askNow(row, record).catch(logError);
      this.#open.delete(id);
      if (isDecided) this.askAgain(id);
    });
  }

  /**
   * The user has closed questions without an answer. Sends the changes of one record again, or all, and asks again if
   * there still is a conflict.
   */
  askAgain(id?: string): void {
    if (this.#storage.log.reconsider(id)) app.events.trigger('offline:data:sync:success', undefined);
  }

  /** Returns false if the user closes the question. */
  async #askNow(row: LogRow, found: NewerRecord): Promise<boolean> {
    const { signal } = this.#life;
    if (signal.aborted) return false;
    // The question may have waited for long. The user may even have undone the change since.
    const record = (await this.#readNewest(row)) ?? found;
    if (signal.aborted || !this.#storage.log.isContested(row._tx_uid)) return !signal.aborted;
    // Another change of the record was on its way when the user answered for all of them.
    const outcome = await this.#executor.judge(row, { kind: 'conflict', record });
    if (outcome.kind !== 'contested') {
      await this.#executor.settle(row, outcome);
      return true;
    }
    const { unseen } = outcome;
    const choice = await this.#getChoice(row, record);
    if (signal.aborted) return false;
    const isMerged = await (unseen
      ? askAboutUnseenValues(unseen, choice, { signal })
      : askAboutConflict(choice, { signal, safeButton: 0 }));
    if (isMerged === undefined || signal.aborted) return false;
    const kind = unseen ? 'compared' : 'conflict';
    // If somebody has changed the record again since, the server says so, and the user is only asked about what is new.
    if (isMerged) await this.#executor.settle(row, { kind, record });
    else await this.#giveUp(row, record, unseen);
    return true;
  }

  async #getChoice(row: LogRow, server: NewerRecord): Promise<Choice> {
    const { _tx_bean_module: module, _tx_bean_id: id } = row;
    const values = listOwnValues(await this.#storage.log.list(), id);
    // The values have the ids of related records, and the stored record their names.
    const stored = await this.#storage.records.read(module, id);
    return {
      fields: Object.keys(values),
      own: app.data.createBean(module, { ...stored, ...values }),
      server: app.data.createBean(module, server),
    };
  }

  /** Drops the changes at once: what the user enters from now on isn't meant. */
  async #giveUp(row: LogRow, record: NewerRecord, fields?: string[]): Promise<void> {
    const { copies } = this.#storage;
    const { _tx_bean_module: module, _tx_bean_id: id } = row;
    await this.#executor.settle(row, { kind: 'given up', record, fields });
    const askedAt = copies.changeCount;
    const newest = await this.#readNewest(row);
    if (!newest) return;
    await copies.saveRecords({ module, records: [newest], isWhole: true, askedAt });
    announceUpdate(module, id, newest);
  }

  /** Others may have changed the record again before the user answered. */
  #readNewest({ _tx_bean_module: module, _tx_bean_id: id }: LogRow): Promise<NewerRecord | undefined> {
    return this.#server.askRecords<NewerRecord>({ module, id }, {}, {}).catch(() => undefined);
  }
}

/** The waiting values of a record, which the user would lose to the server's version. */
function listOwnValues(rows: LogRow[], id: string): Attributes {
  const changes: FieldChanges = {};
  for (const { _tx_bean_id, _tx_action, _tx_updated_fields: fields } of rows) {
    if (_tx_bean_id === id && _tx_action === SyncActions.UPDATE)
      Object.assign(changes, pick(fields, listFields(fields)));
  }
  return mapValues(omitBy(changes, 'isLeftToServer'), 'after');
}
