import { isEmpty, omit, pick } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type AwaitedPart, type TakenDraft, TakenValues } from '../edit/taken-values';
import { getReplaced } from './as-if-entered';

/** What was still to happen with a record when its draft was stored, as plain data. */
export interface Unfinished extends TakenDraft {
  /** What the record had in the fields in which the user was still typing. */
  replaced: Attributes;
}

/** The form of the record. */
export interface FinishingForm {
  awaitAgain(part: AwaitedPart): void;
}

/** Undefined if nothing is left to do. */
export function describeUnfinished(record: TarvoBean): Unfinished | undefined {
  const all = getReplaced(record);
  const replaced = copyAttributes(omit(all, Object.keys(record.getCollectionFields(all))));
  const taken = TakenValues.of(record).getDraft();
  if (isEmpty(replaced) && !taken.awaited?.length && !taken.given) return undefined;
  return { replaced, ...taken };
}

/** The values that the record itself had, without what was to come. */
export function getFormerValues(values: Attributes, unfinished?: Unfinished): Attributes {
  return { ...values, ...pick(unfinished?.replaced, Object.keys(values)) };
}

/** Enters values as the user does: the field rules follow them, also while the record is loading. */
export function enterAsUser(record: TarvoBean, enter: () => void): void {
  const { inSync } = record;
  record.inSync = false;
  enter();
  record.inSync = inSync;
}

/** Goes on after a draft has returned, as if the user had left the input. */
export function finish(
  form: FinishingForm,
  record: TarvoBean,
  { values, unfinished }: { values: Attributes; unfinished?: Unfinished },
): void {
  if (!unfinished) return;
  const { replaced, awaited = [] } = unfinished;
  TakenValues.of(record).enterDraft(unfinished);
  enterAsUser(record, () => record.set(pick(values, Object.keys(replaced))));
  for (const part of awaited) form.awaitAgain(part);
}
