import { difference, pick, some } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { isForUser } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { type LogRow, SyncActions } from '../sql/log-row';
import type { OfflineStorage, StoredRecord } from '../storage/offline-storage';
import type { PushOutcome } from '../storage/push-outcome';
import { judgeHeldFile } from './held-files';
import { judgeError } from './judge-answer';
import { leaveSentMail } from './sent-mails';
import type { UploadFiles } from './upload-files';

/** Decides what the server's answer to a change means, or its silence. */
export class AnswerJudge {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #files: UploadFiles;
  /**
   * Changes that got no answer, with the number of the server's answers until then. The cause may be the connection or the
   * change itself, so send the others first.
   */
  readonly #unanswered = new Map<string, number>();

  constructor(storage: OfflineStorage, server: ServerCalls, files: UploadFiles) {
    this.#storage = storage;
    this.#server = server;
    this.#files = files;
  }

  /** The ids of the changes whose last attempt got no answer. */
  get unanswered(): string[] {
    return [...this.#unanswered.keys()];
  }

  /** `answer` fails with the error of a request. */
  async judge(
    row: LogRow,
    answer: Promise<PushOutcome>,
    record?: StoredRecord,
  ): Promise<{ outcome: PushOutcome; error?: unknown }> {
    const { outcome, error } = await answer.then(
      (given) => ({ outcome: given, error: undefined }),
      (reason: unknown) => ({ outcome: this.#judgeError(row, reason, record), error: reason }),
    );
    const judged = this.#judgeSilence(row, outcome, error);
    return { outcome: await this.judgeConflict(row, judged, record), error };
  }

  #judgeError(row: LogRow, error: unknown, record?: StoredRecord): PushOutcome {
    const outcome = judgeError(error, row._tx_bean_id);
    return record ? outcome : judgeHeldFile(row, outcome, error);
  }

  /**
   * If a change gets no answer twice, and the server has answered other requests in between, the change itself is the cause. A
   * large file often is, and each attempt costs the user data, so it rests at once.
   */
  #judgeSilence({ _tx_uid: txId }: LogRow, outcome: PushOutcome, error: unknown): PushOutcome {
    const { answers } = this.#server;
    const answersBefore = this.#unanswered.get(txId) ?? answers;
    this.#unanswered.delete(txId);
    if (outcome.kind !== 'later') return outcome;
    if (this.#files.isSilence(error) && !isForUser(error) && isOnline())
      return { ...outcome, kind: 'resting' };
    this.#unanswered.set(txId, answers);
    const isServerThere = answers > answersBefore && !isForUser(error);
    return isServerThere ? { ...outcome, kind: 'unanswered' } : outcome;
  }

  /** If somebody else has changed the same values, the user decides, unless they have deleted the record since. */
  async judgeConflict(row: LogRow, outcome: PushOutcome, stored?: StoredRecord): Promise<PushOutcome> {
    const isMet = outcome.kind === 'conflict' || outcome.kind === 'compared';
    if (isMet) await leaveSentMail(this.#storage, row, outcome.record, stored);
    if (!isMet || row._tx_action !== SyncActions.UPDATE) return outcome;
    const { record } = outcome;
    const changed = await this.#storage.log.findConflicts(row, record);
    // The user's own work changes them, too: the line items of a quote its total, and an upload the picture.
    const { own, uploaded } = await this.#files.compare(row);
    const contested = difference(changed, own).filter(
      (name) => !isCalculatedByServer(app.metadata.getField({ module: row._tx_bean_module, name })),
    );
    if (!contested.length) return { ...outcome, uploaded };
    if (stored?._deleted) return { kind: 'given up', record };
    const rows = (await this.#storage.log.list()).filter((each) => each._tx_bean_id === row._tx_bean_id);
    const isUnseen = rows.some((each) => some(pick(each._tx_updated_fields, contested), 'isUnknown'));
    return { kind: 'contested', record, ...(isUnseen && { unseen: contested }) };
  }
}
