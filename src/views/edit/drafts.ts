import { compact, mapValues, omit, pick, pickBy } from 'lodash-es';
import { describeUser } from '../../app/navigation/navigation-history';
import { copyAttributes } from '../../framework/records/bean-changes';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { Conversion, TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import type { Opening } from '../actions/dynamic-forms';
import { getPartId, type SentLists } from './sent-parts';
import type { FileOperation } from './unsaved-form';
import type { SentSave } from './unsaved-record';

/** What was entered on an edit screen. */
export interface Draft {
  values: Attributes;
  /** What the record had in the fields in which the user was still typing. */
  replaced?: Attributes;
  /** The values of a new record before the user's first change. */
  initial?: Attributes;
  /** The server's values of the changed fields; empty for a new record. */
  before: Attributes;
  /** The labels of the texts that the user has written, by field. */
  labels: Record<string, string>;
  /** Names of the changed fields that the user may edit. The others, such as the total of a deal, follow from them. */
  editable: string[];
  /** The amounts that the user has only converted to another currency. */
  conversion?: Conversion;
  /** The id that a new record may have been sent with. */
  newId: string;
  /** The server's version of a new record that it already has, if the save failed only afterwards. */
  created?: Attributes;
  /** File operations for the next save, by field. */
  files: [field: string, operation: FileOperation][];
  /** Saves without a response. */
  unanswered: SentSave[];
  /** The related records that these saves have sent. */
  sentParts: SentLists;
  isHalfSaved: boolean;
  /** What was entered next to the record, in the form's own format. */
  parts?: unknown;
}

/** A draft with the place where its form opens. */
export interface KeptDraft extends Draft {
  /** The address of the form, or of the screen below it, and the data that it was opened with. */
  address: string;
  data?: unknown;
  module: string;
  /** The modules of other records that the draft has values of. */
  otherModules?: string[];
  isNew: boolean;
  /** The form lies on top of another screen. Forms that lie on others come later. */
  place?: number;
  /** How to open a form on top of another screen. Missing if only that screen can open it. */
  opening?: Opening;
}

/**
 * Keeps what was entered on screens that closed without the user's consent, for example because the session expired.
 * The draft is restored when the same user opens the same screen again. Other users can sign in meanwhile: each user
 * only gets their own drafts, and only at the same server.
 */
export class Drafts<Kept> {
  readonly #drafts = new Map<string, Kept>();

  keep(userId: string | undefined, screen: string, draft: Kept): void {
    this.#drafts.set(getKey(userId, screen), draft);
  }

  has(userId: string | undefined, screen: string): boolean {
    return this.#drafts.has(getKey(userId, screen));
  }

  /** Returns a draft and removes it. */
  take(userId: string | undefined, screen: string): Kept | undefined {
    const key = getKey(userId, screen);
    const draft = this.#drafts.get(key);
    this.#drafts.delete(key);
    return draft;
  }

  /** Returns the user's drafts that meet the condition, and removes them. */
  takeAll(userId: string | undefined, isWanted: (draft: Kept) => boolean): Kept[] {
    const wanted = [...this.getAll(userId)].filter(([, draft]) => isWanted(draft));
    for (const [screen] of wanted) this.take(userId, screen);
    return wanted.map(([, draft]) => draft);
  }

  /** The user's drafts by screen. */
  getAll(userId: string | undefined): Map<string, Kept> {
    const own = getKey(userId, '');
    const drafts = [...this.#drafts].filter(([key]) => key.startsWith(own));
    return new Map(drafts.map(([key, draft]) => [key.slice(own.length), draft]));
  }
}

function getKey(userId: string | undefined, screen: string): string {
  return `${describeUser(userId)} ${screen}`;
}

/** Copies what was entered. New records in lists keep their ids, because the server may already have them. */
export function copyEntered(values: Attributes): Attributes {
  const lists = pickBy(values, (value) => value instanceof MixedBeanCollection);
  return { ...copyAttributes(omit(values, Object.keys(lists))), ...mapValues(lists, copyList) };
}

/** A record in a collection-type field. */
interface ListEntry {
  id?: string;
  values: Attributes;
  newId?: string;
}

function copyList(list: unknown): ListEntry[] | undefined {
  if (!(list instanceof MixedBeanCollection)) return undefined;
  return list.map(({ id, newId, attributes }) => ({ id, newId, values: copyAttributes(attributes) }));
}

/** Writes the values of a draft to its record. */
export function enterAgain(
  record: TarvoBean,
  draft: Pick<Draft, 'values' | 'replaced' | 'initial' | 'before' | 'sentParts'>,
): void {
  const { values, initial, before, sentParts } = draft;
  const lists = record.getCollectionFields(values);
  const listNames = Object.keys(lists);
  record.set(omit({ ...values, ...draft.replaced }, listNames), { isDraft: true });
  for (const [name, entries] of Object.entries(lists)) {
    const list = record.getRecords(name);
    if (!list || !Array.isArray(entries)) continue;
    // The form has filled in the lists of a new record again. The draft has that, too.
    const seen: { id?: unknown }[] = initial ? list.models : recordsOf(before[name]);
    chooseAgain(list, entries, compact(seen.map(({ id }) => id)), (sentParts[name] ?? []).map(getPartId));
  }
  finishTyping(record, omit(values, listNames), draft.replaced);
}

/** Enters values as the user does: the field rules follow them, also while the record is loading. */
export function enterAsUser(record: TarvoBean, enter: () => void): void {
  const { inSync } = record;
  record.inSync = false;
  enter();
  record.inSync = inSync;
}

/** Enters what the user was still typing. Other values, such as totals, follow it only now. */
export function finishTyping(record: TarvoBean, values: Attributes, replaced: Attributes = {}): void {
  enterAsUser(record, () => record.set(pick(values, Object.keys(replaced))));
}

/**
 * Restores a list entry by entry, so that the next save only links and unlinks the differences. What others have added to
 * the list since the user saw it stays, and what they have removed doesn't return. The server may also have what was sent.
 */
function chooseAgain(
  list: MixedBeanCollection,
  entries: ListEntry[],
  seen: unknown[],
  sent: unknown[],
): void {
  const ids: unknown[] = entries.map(getPartId);
  const isRemoved = (id: unknown) => [...seen, ...sent].includes(id) && !ids.includes(id);
  list.remove(list.filter(({ id }) => !id || isRemoved(id)));
  for (const { values, ...entry } of entries) {
    const id = getPartId(entry);
    const isKnown = id && (list.get(id) || seen.includes(id));
    if (!isKnown) Object.assign(list.add(values), { newId: entry.newId });
  }
}
