import type { Attributes } from '../../framework/records/model';

declare module '../../framework/app' {
  interface Services {
    drafts: Drafts;
  }
}

/** What was entered on an edit screen. */
export interface Draft {
  values: Attributes;
  /** The id that a new record may have been sent with. */
  newId: string;
}

/**
 * Keeps what was entered on screens that ended without the user's word, as when the sign-in has run out, until the same
 * user opens the same screen again.
 */
export class Drafts {
  readonly #drafts = new Map<string, Draft>();
  #userId?: string;

  keep(userId: string | undefined, screen: string, draft: Draft): void {
    this.#belongTo(userId);
    this.#drafts.set(screen, draft);
  }

  /** Gives a draft, once. */
  take(userId: string | undefined, screen: string): Draft | undefined {
    this.#belongTo(userId);
    const draft = this.#drafts.get(screen);
    this.#drafts.delete(screen);
    return draft;
  }

  /** Nobody gets to see what somebody else has entered. */
  #belongTo(userId?: string): void {
    if (userId !== this.#userId) this.#drafts.clear();
    this.#userId = userId;
  }
}
