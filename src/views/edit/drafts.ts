import { omit } from 'lodash-es';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { FileOperation } from './unsaved-form';
import type { SentSave } from './unsaved-record';

declare module '../../framework/app' {
  interface Services {
    drafts: Drafts;
  }
}

/** What was entered on an edit screen. */
export interface Draft {
  values: Attributes;
  /** What the server had in the place of the values; nothing for a new record. */
  before: Attributes;
  /** The id that a new record may have been sent with. */
  newId: string;
  /** What the next save does with files, by field. */
  files: [field: string, operation: FileOperation][];
  /** Saves of which nobody knows how they ended. */
  unanswered: SentSave[];
  /** What was entered beside the record, in the form's own way. */
  parts?: unknown;
}

/**
 * Keeps what was entered on screens that ended without the user's word, as when the sign-in has run out, until the same
 * user opens the same screen again.
 */
export class Drafts<Kept = Draft> {
  readonly #drafts = new Map<string, Kept>();
  #userId?: string;

  keep(userId: string | undefined, screen: string, draft: Kept): void {
    this.#belongTo(userId);
    this.#drafts.set(screen, draft);
  }

  /** Gives a draft, once. */
  take(userId: string | undefined, screen: string): Kept | undefined {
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

/** Enters the values of a draft into its record. */
export function enterAgain(record: TarvoBean, values: Attributes): void {
  const lists = record.getCollectionFields(values);
  record.set(omit(values, Object.keys(lists)), { isDraft: true });
  for (const [name, list] of Object.entries(lists)) chooseAgain(record.get(name), membersOf(list).records);
}

/** Only what comes or goes is linked or unlinked by the next save. */
function chooseAgain(present: unknown, records: unknown): void {
  if (!(present instanceof MixedBeanCollection) || !Array.isArray(records)) return;
  const ids = records.map(({ id }) => id);
  present.remove(present.filter(({ id }) => !ids.includes(id)));
  present.add(records);
}
