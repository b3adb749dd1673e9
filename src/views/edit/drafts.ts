import { mapValues, omit, pickBy } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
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
 * user opens the same screen again. Others can use the app in between: each user gets only their own.
 */
export class Drafts<Kept = Draft> {
  readonly #drafts = new Map<string, Kept>();

  keep(userId: string | undefined, screen: string, draft: Kept): void {
    this.#drafts.set(`${userId} ${screen}`, draft);
  }

  /** Gives a draft, once. */
  take(userId: string | undefined, screen: string): Kept | undefined {
    const key = `${userId} ${screen}`;
    const draft = this.#drafts.get(key);
    this.#drafts.delete(key);
    return draft;
  }
}

/** Copies what was entered. New records in lists keep the ids with which the server may have got them. */
export function copyEntered(values: Attributes): Attributes {
  const lists = pickBy(values, (value) => value instanceof MixedBeanCollection);
  return { ...copyAttributes(omit(values, Object.keys(lists))), ...mapValues(lists, copyList) };
}

function copyList(list: unknown): unknown {
  if (!(list instanceof MixedBeanCollection)) return undefined;
  return list.map(({ attributes, newId }) => ({ values: copyAttributes(attributes), newId }));
}

/** Enters the values of a draft into its record. */
export function enterAgain(record: TarvoBean, values: Attributes): void {
  const lists = record.getCollectionFields(values);
  record.set(omit(values, Object.keys(lists)), { isDraft: true });
  for (const [name, entries] of Object.entries(lists)) chooseAgain(record.get(name), entries);
}

/** Only what comes or goes is linked or unlinked by the next save. */
function chooseAgain(present: unknown, entries: unknown): void {
  if (!(present instanceof MixedBeanCollection) || !Array.isArray(entries)) return;
  const ids = entries.map(({ values }) => values.id);
  present.remove(present.filter(({ id }) => !ids.includes(id)));
  for (const { values, newId } of entries) {
    const record = present.add(values);
    record.newId ??= newId;
  }
}
