import { compact } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { createFailure } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { type LogRow, lacksFormerValues } from '../sql/log-row';
import { announceUpdate } from '../storage/log/storage-events';
import { OfflineError } from '../storage/offline-error';
import type { OfflineStorage } from '../storage/offline-storage';
import type { PushOutcome } from '../storage/push-outcome';
import { announceLoss, announceOutcome } from './announcements';
import { AnswerJudge } from './answer-judge';
import { Arrivals } from './arrivals';
import { ChangeSender } from './change-sender';
import { ConflictQuestions } from './conflict-questions';
import { type ExecutorOptions, SyncExecutor } from './sync-executor';
import { UploadFiles } from './upload-files';

/** The user may not make this change, or one of its values is invalid. */
const OWN_FAULTS = [403, 422];

/**
 * Sends the changes in the log one by one. A change that can't be sent only blocks those that depend on it.
 */
export class TxLogSyncExecutor extends SyncExecutor {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #arrivals: Arrivals;
  readonly #sender: ChangeSender;
  readonly #judge: AnswerJudge;
  readonly questions: ConflictQuestions;
  /** Answers to changes that the server has accepted, but that the full device couldn't store yet, by the id of the change. */
  readonly #unstored = new Map<string, { row: LogRow; outcome: PushOutcome }>();
  #isStopped = false;

  constructor(options: ExecutorOptions, storage: OfflineStorage, server: ServerCalls) {
    super(options);
    this.#storage = storage;
    this.#server = server;
    const files = new UploadFiles(storage, server);
    this.#arrivals = new Arrivals(storage, server, files);
    this.#sender = new ChangeSender(storage, server, files, this.#arrivals);
    this.#judge = new AnswerJudge(storage, server, files);
    this.questions = new ConflictQuestions(storage, server, {
      judge: (row, outcome) => this.#judge.judgeConflict(row, outcome),
      settle: (row, outcome) => this.#settle(row, outcome),
    });
  }

  /** How many of the waiting changes the server has accepted. */
  get acceptedCount(): number {
    return this.#unstored.size;
  }

  stop(): void {
    this.#isStopped = true;
  }

  /** Sends the change without waiting for the interval, which is for repeated attempts. */
  override onChange(): void {
    this.endRest();
  }

  protected async run(): Promise<boolean> {
    this.#isStopped = false;
    /** Changes that failed in this run, and are skipped until the next one. */
    const left = await this.#storeAnswers();
    /** Changes that met a newer version of their record in this run, and were sent again on top of it. */
    const renewed = new Set<string>();
    let hasServerAnswered = false;
    await this.#server.expectAccess();
    while (!this.#isStopped) {
      const next = await this.#findNext(left);
      // The others were refused, are contested, or depend on such a change.
      this.isLeftToUser = !next && !left.size && !this.#storage.log.hasRests;
      if (!next || this.#isStopped) break;
      const { row, record } = next;
      // This only asks for the former values.
      if (!lacksFormerValues(row)) await this.#storage.log.noteAttempt(row);
      const { outcome, error } = await this.#judge.judge(row, this.#sender.send(next), record);
      const isStored = await this.#settleOrKeep(row, outcome);
      if (endsRun(outcome)) throw error;
      const isUnsent = ['unanswered', 'resting', 'unreadable'].includes(outcome.kind);
      hasServerAnswered ||= !isUnsent;
      // The record changes on the server faster than this change can be sent.
      const isRepeated = outcome.kind === 'conflict' && renewed.has(row._tx_uid);
      if (isRepeated || isUnsent || !isStored) left.add(row._tx_uid);
      if (outcome.kind === 'conflict') renewed.add(row._tx_uid);
    }
    return hasServerAnswered;
  }

  /** Tries again to store the answers for which there was no space. Returns the changes that still lack theirs. */
  async #storeAnswers(): Promise<Set<string>> {
    for (const { row, outcome } of this.#unstored.values())
      if (!(await this.#settleOrKeep(row, outcome))) break;
    return new Set(this.#unstored.keys());
  }

  /** Returns false if the device is full. The other changes can be sent all the same, and need no space after that. */
  async #settleOrKeep(row: LogRow, outcome: PushOutcome): Promise<boolean> {
    try {
      await this.#settle(row, outcome);
      this.#unstored.delete(row._tx_uid);
      return true;
    } catch (error) {
      if (error !== OfflineError.OutOfSpaceError) throw error;
      if (outcome.kind === 'accepted') this.#unstored.set(row._tx_uid, { row, outcome });
      return false;
    }
  }

  /**
   * Undoes a waiting change. If the server may have it, asks first. Returns false if the server has it: then the change stays,
   * and no longer waits.
   */
  undo(txId: string): Promise<boolean> {
    return this.pauseFor(() => this.#undoNow(txId));
  }

  async #undoNow(txId: string): Promise<boolean> {
    const { log, copies } = this.#storage;
    const row = await log.read(txId);
    if (!row) return false;
    // Users who have chosen to work offline don't want any requests.
    if (row._tx_sent && !isOnline()) throw createFailure(0);
    const askedAt = copies.changeCount;
    const known: Awaited<ReturnType<Arrivals['look']>> | undefined = this.#unstored.get(txId);
    const { outcome, record } = known ?? (row._tx_sent ? await this.#arrivals.look(row) : {});
    if (outcome) {
      await this.#settle(row, outcome);
      return false;
    }
    await log.rollbackTransaction(txId);
    if (record) {
      const { _tx_bean_module: module, _tx_bean_id: id } = row;
      await copies.saveRecords({ module, records: [record], isWhole: true, askedAt });
      announceUpdate(module, id);
    }
    return true;
  }

  async #settle(row: LogRow, outcome: PushOutcome): Promise<void> {
    const lost = await this.#storage.log.resolve(row, outcome);
    const owner = outcome.kind === 'gone' ? outcome.owner : undefined;
    if (owner) await this.#storage.copies.remove(owner._module, [owner.id]);
    for (const record of compact([lost, owner])) announceLoss(record);
    announceOutcome(row, outcome);
    if (outcome.kind === 'contested') this.questions.ask(row, outcome.record);
  }

  async #findNext(left: Set<string>): ReturnType<OfflineStorage['log']['next']> {
    const { log } = this.#storage;
    const { unanswered } = this.#judge;
    const next = await log.next(new Set([...left, ...unanswered]));
    if (next || !unanswered.length) return next;
    return log.next(left);
  }
}

/** After a change that is refused for its own sake, the others can still be sent. Other refusals may affect all of them. */
function endsRun(outcome: PushOutcome): boolean {
  return outcome.kind === 'later' || (outcome.kind === 'failed' && !OWN_FAULTS.includes(outcome.status));
}
