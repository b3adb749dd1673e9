import type { Bean } from '../../framework/records/bean';

/** Thrown by what needs something that only the server knows. It can be tried again once that has arrived. */
export class AnswerMissing extends Error {
  /** None when there will be no answer, because there is no connection for example. */
  readonly arrival?: Promise<void>;

  constructor(arrival?: Promise<void>) {
    super('An answer of the server is missing');
    this.arrival = arrival;
  }
}

/**
 * What the server has told the rules of one record, and the one list of answers that they still wait for. It is kept
 * beside the record, for whoever saves that has to wait as well.
 */
export class ServerAnswers {
  static readonly #byRecord = new WeakMap<Bean, ServerAnswers>();

  readonly #known = new Map<string, unknown>();
  readonly #asked = new Map<string, Promise<void>>();
  /** What goes on when an answer has come, by its purpose. */
  readonly #waiting = new Map<string, Promise<void>>();

  static of(record: Bean): ServerAnswers {
    const answers = ServerAnswers.#byRecord.get(record) ?? new ServerAnswers();
    ServerAnswers.#byRecord.set(record, answers);
    return answers;
  }

  /** The answer to a question. The first time the question is asked, and the answer missing. */
  get(question: string, ask: () => Promise<unknown>): unknown {
    if (this.#known.has(question)) return this.#known.get(question);
    throw new AnswerMissing(this.#asked.get(question) ?? this.#ask(question, ask));
  }

  /** What fails can be asked again. */
  #ask(question: string, ask: () => Promise<unknown>): Promise<void> {
    const arrival = ask()
      .then((answer) => void this.#known.set(question, answer))
      .finally(() => this.#asked.delete(question));
    this.#asked.set(question, arrival);
    return arrival;
  }

  /** What was answered may be out of date: the next time, the server is asked again. */
  forget(): void {
    this.#known.clear();
  }

  /** Goes on when an answer has arrived, unless it fails or something newer has the same purpose by then. */
  wait(purpose: string, arrival: Promise<void>, goOn: () => void): void {
    const end = (run?: () => void) => {
      if (this.#waiting.get(purpose) !== waiting) return;
      this.#waiting.delete(purpose);
      run?.();
    };
    const waiting = arrival.then(
      () => end(goOn),
      () => end(),
    );
    this.#waiting.set(purpose, waiting);
  }

  /** Whatever waits for this purpose is out of date. */
  stopWaiting(purpose: string): void {
    this.#waiting.delete(purpose);
  }

  /** Whether rules for any of these records still wait. */
  static isAwaited(records: Bean[]): boolean {
    return records.some((record) => ServerAnswers.of(record).#waiting.size > 0);
  }

  /** Ends when no rule waits any more, also for what another one has set meanwhile. Failures end the wait as well. */
  static async whenComplete(records: Bean[]): Promise<void> {
    while (ServerAnswers.isAwaited(records)) {
      await Promise.allSettled(records.flatMap((record) => [...ServerAnswers.of(record).#waiting.values()]));
    }
  }
}
