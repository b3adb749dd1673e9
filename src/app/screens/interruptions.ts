import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    interruptions: Interruptions;
  }
}

/** Milliseconds between two looks at whether the user is still writing. */
const PAUSE = 1000;

/**
 * What would take the user away from the screen without being asked for there: links from other apps, notifications,
 * shared files. They wait while a question is open, while the screen saves, or while the user signs out.
 */
export class Interruptions {
  #holds = 0;
  #waiting: (() => void)[] = [];
  #patience = new AbortController();

  /** Closes questions that can be asked again later, when something can't wait for their answer. */
  get impatience(): AbortSignal {
    return this.#patience.signal;
  }

  /** Lets all interruptions wait until the returned function is called. */
  hold(): () => void {
    this.#holds += 1;
    // What follows from the answer or the save comes first, even if it only happens in the next turn.
    return () =>
      setTimeout(() => {
        this.#holds -= 1;
        this.#admitNext();
      });
  }

  /** Runs the action now, or when nothing holds it any more. */
  admit(action: () => void): void {
    if (this.#holds || this.#waiting.length) this.#waiting.push(action);
    else action();
  }

  /** Waits until no question is open, and nothing is being saved. */
  untilAdmitted(): Promise<void> {
    return new Promise((resolve) => this.admit(resolve));
  }

  /**
   * For questions that nobody on the screen has asked for, and that can wait. While a form or a text is open, the next keys
   * are meant for that, and would answer them.
   */
  async untilFree(): Promise<void> {
    await this.untilAdmitted();
    while (app.drafts?.isWriting) {
      await new Promise((resolve) => setTimeout(resolve, PAUSE));
      await this.untilAdmitted();
    }
  }

  /** Lets the action wait for saves, but not for questions that can be asked again later. */
  insist(action: () => void): void {
    this.#patience.abort();
    this.#patience = new AbortController();
    this.admit(action);
  }

  /** The user has signed out. What still waits was meant for them. */
  drop(): void {
    this.#waiting = [];
  }

  /** Each action may ask a question, which the next one waits for. */
  #admitNext(): void {
    setTimeout(() => {
      if (this.#holds || !this.#waiting.length) return;
      this.#admitNext();
      this.#waiting.shift()?.();
    });
  }
}
