import { app } from '../../framework/app';
import type { Emitter } from '../../framework/emitter';
import type { Bean } from '../../framework/records/bean';
import { isOnline } from '../utils/connection';

/** Thrown when a formula needs a value from the server. The formula can run again once it has arrived. */
export class AnswerMissing extends Error {
  /** Missing if the device couldn't give the answer and nobody else was asked. */
  readonly arrival?: Promise<void>;

  constructor(arrival?: Promise<void>) {
    super('An answer of the server is missing');
    this.arrival = arrival;
  }
}

/**
 * The server's answers for the rules of one record, and the answers that rules are still waiting for. Stored per record
 * and not per view, because a save has to wait for them too.
 */
export class ServerAnswers {
  static readonly #byRecord = new WeakMap<Bean, ServerAnswers>();

  readonly #known = new Map<string, unknown>();
  readonly #asked = new Map<string, Promise<void>>();
  /** Questions whose answer lacks a value. Without a connection, the device answers with what it knows. */
  readonly #incomplete = new Set<string>();
  /** Pending continuations by purpose. */
  readonly #waiting = new Map<string, Promise<void>>();
  /** Continuations that need a connection, by purpose. A save doesn't wait for them. */
  readonly #postponed = new Map<string, () => void>();

  static of(record: Bean): ServerAnswers {
    const answers = ServerAnswers.#byRecord.get(record) ?? new ServerAnswers();
    ServerAnswers.#byRecord.set(record, answers);
    return answers;
  }

  /** Returns the answer to a question. If it isn't known yet, asks the server and throws `AnswerMissing`. */
  get(question: string, ask: () => Promise<unknown>): unknown {
    if (this.#known.has(question)) return this.#known.get(question);
    throw new AnswerMissing(this.#asked.get(question) ?? this.#ask(question, ask));
  }

  /** A failed question can be asked again. */
  #ask(question: string, ask: () => Promise<unknown>): Promise<void> {
    const arrival = ask()
      .then((answer) => void this.#known.set(question, answer))
      .finally(() => this.#asked.delete(question));
    this.#asked.set(question, arrival);
    return arrival;
  }

  /** Throws `AnswerMissing` because an answer lacks a value. Its other values stay in use until `forgetIncomplete`. */
  reportIncomplete(question: string): never {
    this.#incomplete.add(question);
    throw new AnswerMissing();
  }

  /** Forgets the answers that lack a value, so that the next question goes to the server again. */
  forgetIncomplete(): void {
    for (const question of this.#incomplete) this.#known.delete(question);
    this.#incomplete.clear();
  }

  /** Forgets the answers, which may be out of date. The next question goes to the server again. */
  forget(): void {
    this.#known.clear();
  }

  /**
   * Continues when an answer arrives, unless a newer call with the same purpose has replaced this one. Calls `onFailure`
   * if the request fails.
   */
  wait<Answer>(
    purpose: string,
    arrival: Promise<Answer>,
    goOn: (answer: Answer) => void,
    onFailure?: () => void,
  ): void {
    const end = (run?: () => void) => {
      if (this.#waiting.get(purpose) !== waiting) return;
      this.#waiting.delete(purpose);
      run?.();
    };
    const waiting = arrival.then(
      (answer) => end(() => goOn(answer)),
      () => end(onFailure),
    );
    this.#postponed.delete(purpose);
    this.#waiting.set(purpose, waiting);
  }

  /** Continues when the connection is back. */
  postpone(purpose: string, goOn: () => void): void {
    this.#postponed.set(purpose, goOn);
  }

  /** Runs the postponed continuations when the connection is back, as long as the listener exists. */
  followConnection(listener: Pick<Emitter, 'listenTo'>): void {
    listener.listenTo(app.events, 'network:changed', () => {
      if (isOnline()) this.#resume();
    });
  }

  /** The continuations ask the server again. */
  #resume(): void {
    const continuations = [...this.#postponed.values()];
    this.#postponed.clear();
    this.forgetIncomplete();
    for (const goOn of continuations) goOn();
  }

  /** Cancels the continuation for this purpose because it is out of date. */
  stopWaiting(purpose: string): void {
    this.#waiting.delete(purpose);
    this.#postponed.delete(purpose);
  }

  /** Whether the continuation for this purpose is still to come. */
  isDue(purpose: string): boolean {
    return this.#waiting.has(purpose) || this.#postponed.has(purpose);
  }

  /** Returns whether rules for any of these records are still waiting. */
  static isAwaited(records: Bean[]): boolean {
    return records.some((record) => ServerAnswers.of(record).#waiting.size > 0);
  }

  /** Resolves when no rule is waiting anymore, including rules triggered by others. A failure also ends the wait. */
  static async whenComplete(records: Bean[]): Promise<void> {
    while (ServerAnswers.isAwaited(records)) {
      await Promise.allSettled(records.flatMap((record) => [...ServerAnswers.of(record).#waiting.values()]));
    }
  }
}
