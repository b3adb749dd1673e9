import { compact, mapValues, omit, pickBy } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { Conversion, TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { getPartId, type SentLists } from '../edit/sent-parts';
import type { FileOperation } from '../edit/unsaved-form';
import type { SentSave } from '../edit/unsaved-record';
import { getFormerValues, type Unfinished } from './unfinished';

/** What was entered on a screen, as plain data and files. */
interface ScreenDraft {
  values: Attributes;
  /** The labels of the texts that the user has written, by field. They can be copied if the screen is gone. */
  labels: Record<string, string>;
  /** The same for new line items, each with its values. */
  items?: string[];
  /** File operations for the next save, by field. */
  files: [field: string, operation: FileOperation][];
  /** What the screen keeps in its own format, such as what was entered next to a form's record. */
  parts?: unknown;
}

/** What was entered on an edit screen. */
export interface Draft extends ScreenDraft {
  /** What was still to happen with the values. */
  unfinished?: Unfinished;
  /** The values of a new record before the user's first change. */
  initial?: Attributes;
  /** The server's values of the changed fields; empty for a new record. */
  before: Attributes;
  /** The whole record as the user saw it, from which totals may follow. Missing for a new one. */
  seen?: Attributes;
  /** Names of the changed fields that the user may edit. The others, such as the total of a deal, follow from them. */
  editable: string[];
  /** The amounts that the user has only converted to another currency. */
  conversion?: Conversion;
  /** The id that a new record may have been sent with. */
  newId: string;
  /** The server's version of a new record that it already has, if the save failed only afterwards. */
  created?: Attributes;
  /** Saves without a response. */
  unanswered: SentSave[];
  /** The related records that these saves have sent. */
  sentParts: SentLists;
  isHalfSaved: boolean;
}

/**
 * What has opened a screen on top of another one, as plain data. `src/views/forms/openings.ts` has the members that say what the
 * user is doing there.
 */
export interface Opening {
  module: string;
  /** The place that the screen had before the app has closed it. There it finds its draft. */
  place?: number;
}

/** The place where the screen of a draft opens again. */
export interface DraftPlace {
  /** The address of the screen, or of the one below it, and the data that it was opened with. */
  address: string;
  data?: unknown;
  module: string;
  /** The modules of other records that the draft has values of. */
  otherModules?: string[];
  isNew: boolean;
  /** The screen lies on top of another one. Those that lie on others come later. */
  place?: number;
  /** How to open it there. Missing if only the screen below can open it. */
  opening?: Opening;
}

/** The draft of any screen. */
export interface KeptDraft extends ScreenDraft, DraftPlace {
  newId?: string;
}

/** The place of a draft that opens no screen. */
export const NOWHERE = { address: '#', module: '', isNew: true, files: [] };

/** The draft of a screen that has no texts and files for others, only what it keeps in its own format. */
export const describeScreen = (place: DraftPlace, parts: unknown): KeptDraft => ({
  ...place,
  values: {},
  labels: {},
  files: [],
  parts,
});

/** The draft of a form. */
export interface KeptForm extends Draft, DraftPlace {}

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
  {
    values,
    unfinished,
    initial,
    before,
    sentParts,
  }: Pick<Draft, 'values' | 'unfinished' | 'initial' | 'before' | 'sentParts'>,
): void {
  const lists = record.getCollectionFields(values);
  record.set(omit(getFormerValues(values, unfinished), Object.keys(lists)), { isDraft: true });
  for (const [name, entries] of Object.entries(lists)) {
    const list = record.getRecords(name);
    if (!list || !Array.isArray(entries)) continue;
    // The form has filled in the lists of a new record again. The draft has that, too.
    const seen: { id?: unknown }[] = initial ? list.models : recordsOf(before[name]);
    chooseAgain(list, entries, compact(seen.map(({ id }) => id)), (sentParts[name] ?? []).map(getPartId));
  }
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
