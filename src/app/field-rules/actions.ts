import { difference, intersection, union } from 'lodash-es';
import { isTruthy, toList, type Value } from '../../expressions/values';
import { app } from '../../framework/app';
import type { FieldNotes } from '../../framework/components/field-states';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { lookUp } from '../../framework/metadata/look-up';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { askUser } from './questions';
import { isTotal } from './record-formulas';
import { AnswerMissing, ServerAnswers } from './server-answers';

/** The context in which an action runs. */
export interface ActionRun {
  record: TarvoBean;
  /** The field that the action changes. */
  target: string;
  evaluate(formula: unknown): Value;
  /** Sets the value to the result of the formula. */
  calculate(formula: unknown): void;
  /** Marks the number as unknown, because only the server can calculate the formula. */
  leaveToServer(formula: unknown): void;
  /** Whether the rule may change the field's value now. It may not when the user only views the record. */
  canSetValue(): boolean;
  setValue(value: Value): void;
  note(notes: FieldNotes): void;
}

type Params = Record<string, unknown>;

/** What rules can do to fields, by the server's name for the action. */
export const ACTIONS = new Map<string, (run: ActionRun, params: Params) => void>([
  ['SetValue', setValue],
  [
    'SetVisibility',
    // `cond` rejects values that can't be a condition.
    (run, { value }) => run.note({ isVisible: run.evaluate(`cond(${value}, "", "none")`) !== 'none' }),
  ],
  ['SetRequired', (run, { value }) => run.note({ isRequired: isTruthy(run.evaluate(value)) })],
  ['ReadOnly', (run, { value }) => run.note({ isLocked: run.evaluate(value) === 'true' })],
  ['SetOptions', setOptions],
  ['AssignTo', assignToUser],
  // The app's forms have a single panel and their own styles.
  ['SetPanelVisibility', ({ target }) => console.log(`unable to find panel ${target}`)],
  ['Style', () => {}],
]);

function setValue(run: ActionRun, { value, errorValue }: Params): void {
  run.note({ isTotal: isTotal(run.record, String(value)) });
  if (!run.canSetValue()) return;
  try {
    run.calculate(value);
  } catch (error) {
    if (error instanceof AnswerMissing) throw error;
    if (errorValue !== undefined && errorValue !== null) run.setValue(String(errorValue));
    // A total that nobody can enter doesn't outlive its price. Only the server knows what it is worth without one.
    else if (isCalculatedByServer(run.record.getFieldDefinition(run.target))) run.leaveToServer(value);
  }
}

function assignToUser({ record, canSetValue, evaluate }: ActionRun, { value }: Params): void {
  if (canSetValue()) assignToUserName(record, () => String(evaluate(value)));
}

/** Assigns the record to the user with this user name. */
export function assignToUserName(record: TarvoBean, getName: () => string): void {
  if (!record.has('assigned_user_id') || !record.has('assigned_user_name')) return;
  const userName = getName();
  const answers = ServerAnswers.of(record);
  const question = `user ${userName}`;
  const user = membersOf(answers.get(question, () => askUser(userName)));
  // The device answers without a connection, and doesn't know all users.
  if (!user.id) answers.reportIncomplete(question);
  if (user.id === record.get('assigned_user_id')) return;
  record.set({ assigned_user_id: user.id, assigned_user_name: user.full_name });
}

/** Restricts the choices of a field. The present value stays available if the rule may not change it. */
function setOptions(run: ActionRun, { keys, labels }: Params): void {
  const present = toTexts(run.record.get(run.target));
  const canSetValue = run.canSetValue();
  const list = run.evaluate(labels);
  const wanted = keepOffered(toTexts(run.evaluate(keys)), list);
  const offered = canSetValue ? wanted : union(wanted, present);
  const options = offered.some(Boolean) ? nameOptions(offered, list) : [];
  run.note({ options });
  if (!canSetValue) return;
  const kept = present.filter((key) => key && offered.includes(key));
  const isSingle = run.record.getFieldDefinition(run.target)?.type !== 'multienum';
  run.setValue(kept.length || !isSingle ? kept : (options[0]?.[0] ?? ''));
}

/** Drops choices that the server's list no longer has, or that the user's role may not choose. */
function keepOffered(keys: string[], list: Value): string[] {
  if (typeof list !== 'string') return keys;
  const known = app.lang.getAppListKeys(list);
  const filter = app.metadata.getEditableDropdownFilter(list);
  const withheld = Array.isArray(filter) ? filter.flatMap(([key, isOffered]) => (isOffered ? [] : key)) : [];
  return difference(known.length ? intersection(keys, known) : keys, withheld);
}

/** Adds the texts to the keys. They come from a list of the server, or are in the same order as the keys. */
function nameOptions(keys: string[], labels: Value): [key: string, text: string][] {
  const texts = typeof labels === 'string' ? app.lang.getAppListStrings(labels) : undefined;
  return keys.map((key, index) => [
    key,
    lookUp(texts, key) ?? String(texts ? key : (toList(labels)[index] ?? key)),
  ]);
}

function toTexts(value: unknown): string[] {
  return [value ?? []].flat().map(String);
}
