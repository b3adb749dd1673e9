import type { EventHandler } from 'backbone';
import { isEqual, isNil, isPlainObject, uniqueId } from 'lodash-es';
import {
  type Expression,
  ExpressionError,
  ExpressionParser,
  type RelatedFieldRequest,
  toExpression,
  type Value,
} from '../../expressions/index';
import { isEqualLoosely, isTruthy } from '../../expressions/values';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import type { Field } from '../../framework/components/field';
import { type FieldNotes, FieldStates } from '../../framework/components/field-states';
import type { View } from '../../framework/components/view';
import { watchEntries } from '../../framework/components/watch-entries';
import { Emitter } from '../../framework/emitter';
import { isNumberType } from '../../framework/metadata/field-types';
import type { Bean } from '../../framework/records/bean';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { FROM_SERVER } from '../../framework/records/model';
import { ADOPTED } from '../../framework/records/record-versions';
import type { SyncSettings } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { ACTIONS, type ActionRun, assignToUserName } from './actions';
import { type AbstractAction, runAddedAction } from './added-actions';
import { type ActionDefinition, type Dependency, getFormulas, isEditing, readDependency } from './dependency';
import { type FormulaPurpose, getCollectionFieldOf, RecordFormulas, ValueUnknown } from './record-formulas';
import { AnswerMissing, ServerAnswers } from './server-answers';
import { toStoredValue } from './stored-value';

const parser = new ExpressionParser();

/** What the rules need from the view whose fields they control. */
export type RuledView = Pick<View, 'name' | 'disposed' | 'fieldStates' | 'onFieldStatesChange' | 'isTyping'> &
  Partial<Pick<View, 'getField'>>;

/** Why a rule runs: the record was loaded, a draft was restored in it, or somebody changed it. */
type Cause = 'load' | 'draft' | 'change';

/**
 * Applies the server's rules to the fields of a view, for one record or for all records of a list. The state of fields
 * goes to the view's `fieldStates`. Values are only set in records that are being edited.
 */
export class DorvaneExpressionContext {
  readonly #view: RuledView;
  readonly #record?: TarvoBean;
  readonly #collection?: BeanCollection;
  readonly #isEditing: boolean;
  /** Distinguishes the pending rules of this view from those of other views for the same record. */
  readonly #id = uniqueId('rules');
  /** Listens to changes until the context is disposed. */
  readonly #listener = new Emitter();
  /** What `addListener` has added. */
  readonly #callbacks: { name: string; callback: EventHandler; scope: unknown }[] = [];
  /** For a list: what extensions' actions get for each record. */
  readonly #ofRecords = new Map<TarvoBean, DorvaneExpressionContext>();
  /** Extensions' actions, which can remember something until the view closes. */
  readonly addedActions = new Map<ActionDefinition, AbstractAction>();
  #dependencies: Dependency[] = [];
  #questions: RelatedFieldRequest[] = [];
  /** Fields that a rule is writing at the moment. This stops rules that trigger each other. */
  readonly #writing = new Set<string>();
  /** Fields whose new state the view doesn't show yet. */
  readonly #noted = new Set<string>();
  /** Errors that were already logged. Each is logged once, not for every record and change. */
  readonly #reported = new Set<string>();

  /** Without a record, the rules apply to the whole collection. */
  constructor(view: RuledView, record?: TarvoBean, collection?: BeanCollection) {
    this.#view = view;
    this.#record = record;
    this.#collection = collection;
    this.#isEditing = isEditing(view);
  }

  initialize(definitions: unknown[]): void {
    this.#dependencies = definitions.map(readDependency);
    this.#questions = this.#dependencies
      .flatMap(getFormulas)
      .flatMap(([formula, target]) => parser.getRelatedFieldsFromFormula(formula, target));
    this.#view.fieldStates ??= new FieldStates();
    if (this.#record) this.#followRecord(this.#record);
    else if (this.#collection) this.#followList(this.#collection, this.#view.fieldStates);
  }

  dispose(): void {
    this.#listener.stopListening();
    for (const context of this.#ofRecords.values()) context.dispose();
  }

  // For extensions, which get the context as `qxContext` of a view

  get view(): RuledView {
    return this.#view;
  }

  get model(): TarvoBean | undefined {
    return this.#record;
  }

  get collection(): BeanCollection | undefined {
    return this.#collection;
  }

  /** Assigns the record to the user with this user name. The field has no effect. */
  setAssignedUserName(_field: string, userName: string): void {
    const record = this.#record;
    if (!record) return;
    const assign = () => assignToUserName(record, () => userName);
    const isUntouched = watchEntries(this.#view, record);
    // Keep what the user has chosen in the meantime.
    this.#attempt(record, 'assigned user', assign, () => {
      if (isUntouched('assigned_user_name')) assign();
    });
  }

  /** The value of a field as formulas see it: `evaluate()` returns it. */
  getValue(name: string): Expression | undefined {
    return this.#record && this.#createFormulas(this.#record, name).getValue(name);
  }

  /** Sets a value as if it were the result of a formula, which is never an object. */
  setValue(name: string, value: Value): void {
    if (this.#record && !isPlainObject(value)) this.#setValue(this.#record, name, value);
  }

  getField(name: string): Field | undefined {
    return this.#view.getField?.(name, this.#record);
  }

  getElement(name: string): JQuery | undefined {
    return this.getField(name)?.$el;
  }

  /** Calls back when the value changes, until the view closes. Adding the same callback again changes nothing. */
  addListener(name: string, callback: EventHandler, scope?: unknown): void {
    // A form's record can be part of a list, which passes on the changes of all its records.
    const source = this.#record ?? this.#collection;
    const isKnown = this.#callbacks.some(
      (known) => known.name === name && known.callback === callback && known.scope === scope,
    );
    if (!source || isKnown) return;
    this.#callbacks.push({ name, callback, scope });
    this.#listener.listenTo(source, `change:${name}`, (...news) =>
      callSafely(`A listener to changes of "${name}"`, () => callback.apply(scope, news)),
    );
  }

  setFieldRequired(name: string, isRequired: Value | boolean): void {
    this.#noteState(name, { isRequired: isTruthy(isRequired) });
  }

  setFieldDisabled(name: string, isLocked = true): void {
    this.#noteState(name, { isLocked });
  }

  #noteState(name: string, notes: FieldNotes): void {
    if (!this.#record) return;
    this.#view.fieldStates ??= new FieldStates();
    this.#view.fieldStates.note(this.#record, name, notes);
    this.#view.onFieldStatesChange(this.#record, [name]);
  }

  addClass(name: string, className: string): void {
    this.getElement(name)?.addClass(className);
  }

  removeClass(name: string, className: string): void {
    this.getElement(name)?.removeClass(className);
  }

  // Listeners

  #followRecord(record: TarvoBean): void {
    for (const dependency of this.#dependencies) {
      for (const name of dependency.triggerFields) {
        this.#listener.listenTo(record, getChangeEvents(record, name), (_record, _value, options) =>
          this.#onChange(dependency, record, options),
        );
        if (hasOwnRelated(record, name)) this.#followRelated(dependency, record, name);
      }
    }
    this.#listener.listenTo(record, 'sync', (_record, _answer, { method }: SyncSettings = {}) => {
      if (method !== 'read') return;
      ServerAnswers.of(record).forget();
      this.#onLoad(record);
    });
    this.#listener.listenTo(record, ADOPTED, (own: string[], news: string[]) =>
      this.#onMerge(record, own, news),
    );
    ServerAnswers.of(record).followConnection(this.#listener);
    this.#onLoad(record);
  }

  #followRelated(dependency: Dependency, record: TarvoBean, link: string): void {
    const collection = record.getRelatedCollection(link);
    this.#listener.listenTo(collection, 'add remove reset change', (...details: unknown[]) => {
      this.#onChange(dependency, record, collection.inSync ? FROM_SERVER : details.at(-1));
    });
  }

  /** Evaluates the rules when an item is rendered. A changed record is evaluated again the next time it is rendered. */
  #followList(collection: BeanCollection, states: FieldStates): void {
    const ready = new WeakSet<Bean>();
    states.onRead = (record) => {
      if (ready.has(record)) return;
      ready.add(record);
      if (record instanceof TarvoBean) this.#onLoad(record);
    };
    const triggers = new Set(this.#dependencies.flatMap((dependency) => dependency.triggerFields));
    for (const name of triggers) {
      this.#listener.listenTo(collection, `change:${name}`, (record: Bean) => ready.delete(record));
    }
  }

  /** Ignores single changes while a record is loading. `#onLoad` handles the whole record afterwards. */
  #onChange(dependency: Dependency, record: TarvoBean, options: unknown): void {
    if (record.inSync) return;
    const { method, isDraft } = membersOf(options);
    const cause = method ? 'load' : isDraft ? 'draft' : 'change';
    if (cause !== 'load') ServerAnswers.of(record).forgetIncomplete();
    if (cause !== 'load' || dependency.isOnLoad) this.#fire(dependency, record, cause);
  }

  #onLoad(record: TarvoBean): void {
    for (const dependency of this.#dependencies) {
      if (dependency.isOnLoad || (record.isNew() && this.#isEditing)) this.#fire(dependency, record, 'load');
    }
  }

  /**
   * The totals that came with a colleague's version don't include what the user has changed. Values that users may enter
   * themselves stay, unless they depend on the changes of both.
   */
  #onMerge(record: TarvoBean, own: string[], news: string[]): void {
    for (const dependency of this.#dependencies) {
      const readsOneOf = (names: string[]) => dependency.triggerFields.some((name) => names.includes(name));
      if (readsOneOf(own)) this.#fire(dependency, record, readsOneOf(news) ? 'change' : 'draft');
    }
  }

  // Running the rules

  #fire(dependency: Dependency, record: TarvoBean, cause: Cause): void {
    const before = { ...record.attributes };
    const run = (isUntouched = (_target: string) => true) => {
      for (const action of this.#getDueActions(dependency, record)) {
        const isStillDue = () => this.#getDueActions(dependency, record).includes(action);
        this.#act(action, record, cause, isStillDue, isUntouched);
      }
    };
    this.#attempt(record, `rule ${this.#dependencies.indexOf(dependency)} ${cause}`, run, () => {
      const present = { ...record.attributes };
      run((target) => isEqual(present[target], before[target]) && !this.#view.isTyping(target, record));
    });
    this.#showStates(record);
  }

  #getDueActions({ condition, actions, notActions }: Dependency, record: TarvoBean): ActionDefinition[] {
    const isMet = this.#evaluate(condition, record, '');
    if (isMet === 'true') return actions;
    return isMet === 'false' ? notActions : [];
  }

  #act(
    definition: ActionDefinition,
    record: TarvoBean,
    cause: Cause,
    isStillDue: () => boolean,
    isUntouchedSoFar: (target: string) => boolean,
  ): void {
    const { action, params } = definition;
    const target = action === 'AssignTo' ? 'assigned_user_name' : String(params.target);
    const isUntouched = watchEntries(this.#view, record);
    const canSetValue = () => isUntouchedSoFar(target) && this.#canSetValue(record, target, cause);
    const act = (run: ActionRun) => {
      const isAdded = runAddedAction(definition, run, () => this.#getContextOf(record));
      if (!isAdded) ACTIONS.get(action)?.(run, params);
    };
    this.#attempt(
      record,
      `${action} ${target} ${cause}`,
      () => act(this.#createRun(record, target, canSetValue)),
      () => {
        // Keep what the user has entered in the meantime.
        if (isStillDue()) act(this.#createRun(record, target, () => isUntouched(target) && canSetValue()));
      },
    );
  }

  /**
   * Runs one step of a rule. If it needs data from the server, it continues once that has arrived, unless a newer
   * attempt for the same purpose has replaced it. If the data can't be had, it tries again when the connection is back.
   * An error doesn't stop the other steps.
   */
  #attempt(record: TarvoBean, purpose: string, act: () => void, actLater = act): void {
    if (this.#view.disposed) return;
    const answers = ServerAnswers.of(record);
    const key = `${this.#id} ${purpose}`;
    answers.stopWaiting(key);
    try {
      act();
    } catch (error) {
      // The rule runs again when the rest of the record has arrived.
      if (error instanceof ValueUnknown) return;
      if (!(error instanceof AnswerMissing)) {
        this.#report(error);
        return;
      }
      const goOn = () => {
        this.#attempt(record, purpose, actLater);
        this.#showStates(record);
      };
      const postpone = () => answers.postpone(key, goOn);
      if (error.arrival) answers.wait(key, error.arrival, goOn, postpone);
      else postpone();
    }
  }

  /** The rules of a list apply to each of its records. */
  #getContextOf(record: TarvoBean): DorvaneExpressionContext {
    if (record === this.#record) return this;
    const known = this.#ofRecords.get(record);
    const context = known ?? new DorvaneExpressionContext(this.#view, record, this.#collection);
    this.#ofRecords.set(record, context);
    return context;
  }

  #createRun(record: TarvoBean, target: string, canSetValue: () => boolean): ActionRun {
    return {
      record,
      target,
      evaluate: (formula) => this.#evaluate(formula, record, target),
      calculate: (formula) => this.#calculate(formula, record, target),
      canSetValue,
      setValue: (value) => this.#setValue(record, target, value),
      note: (notes) => {
        if (this.#view.fieldStates?.note(record, target, notes)) this.#noted.add(target);
      },
    };
  }

  #showStates(record: TarvoBean): void {
    const names = [...this.#noted];
    this.#noted.clear();
    // In a list, the item is just being rendered and picks up the state by itself.
    if (names.length && this.#record) this.#view.onFieldStatesChange(record, names);
  }

  #calculate(formula: unknown, record: TarvoBean, target: string): void {
    try {
      this.#setValue(record, target, this.#evaluate(formula, record, target, 'calculation'));
    } catch (error) {
      if (!(error instanceof ValueUnknown)) throw error;
      this.#leaveToServer(formula, record, target);
    }
  }

  /** The server calculates the number with the next save. Until then, only the one from before the changes is known. */
  #leaveToServer(formula: unknown, record: TarvoBean, target: string): void {
    const { enforced, type } = record.getFieldDefinition(target) ?? {};
    if (!enforced || !isNumberType(type)) return;
    const sources = parser.getFieldsFromExpression(String(formula));
    const isUnchanged = !record.isNew() && sources.every((name) => isStored(record, name));
    this.#write(record, target, (isUnchanged ? record.getSynced(target) : undefined) ?? Number.NaN);
  }

  #evaluate(
    formula: unknown,
    record: TarvoBean,
    target: string,
    purpose: FormulaPurpose = 'decision',
  ): Value {
    try {
      return parser.evaluate(formula, this.#createFormulas(record, target, purpose)).evaluate();
    } catch (error) {
      if (!(error instanceof ExpressionError)) throw error;
      throw new ExpressionError(`${error.message}; in Condition: ${formula}`);
    }
  }

  #createFormulas(record: TarvoBean, target: string, purpose?: FormulaPurpose): RecordFormulas {
    const canAsk = Boolean(this.#record);
    return new RecordFormulas(record, target, { questions: this.#questions, canAsk, purpose });
  }

  /** Viewing a record must not change it. A restored draft already has the values that rules and the user gave it. */
  #canSetValue(record: TarvoBean, target: string, cause: Cause): boolean {
    const isNew = record.isNew();
    if (cause === 'draft' && !record.getFieldDefinition(target)?.enforced) return false;
    const isDue = this.#isEditing && (cause !== 'load' || (isNew && !isGiven(record, target)));
    return isDue && app.acl.hasAccessToModel(isNew ? 'create' : 'edit', record, target);
  }

  #setValue(record: TarvoBean, name: string, value: Value): void {
    const field = record.getFieldDefinition(name);
    if (!field || value === undefined) return;
    const formulas = this.#createFormulas(record, name);
    const stored = toStoredValue(value, field, formulas);
    if (isEqual(stored, toStoredValue(formulas.getValue(name).evaluate(), field, formulas))) return;
    this.#write(record, name, stored);
  }

  #write(record: TarvoBean, name: string, value: unknown): void {
    const key = `${record.cid} ${name}`;
    if (this.#writing.has(key)) return;
    this.#writing.add(key);
    try {
      record.set({ [name]: value });
    } finally {
      this.#writing.delete(key);
    }
  }

  #report(error: unknown): void {
    const message = `ERROR: ${error instanceof Error ? error.message : error}`;
    if (this.#reported.has(message)) return;
    this.#reported.add(message);
    console.error(message);
  }
}

/**
 * Returns whether a new record starts with a value that users may enter themselves, such as the amount of a copied
 * deal.
 */
function isGiven(record: TarvoBean, name: string): boolean {
  const { calculated, enforced } = record.getFieldDefinition(name) ?? {};
  const value = record.get(name);
  const isEntered = !isNil(value) && value !== '' && !isEqual(value, record.getDefault(name));
  return Boolean(calculated) && !enforced && isEntered;
}

/** Whether a field still has the server's value. An entered number can be a text. */
function isStored(record: TarvoBean, name: string): boolean {
  const { type } = record.getFieldDefinition(name) ?? {};
  const [present, stored] = [record.get(name), record.getSynced(name)].map((value) =>
    toExpression(value, type),
  );
  return type !== 'link' && isEqualLoosely(present?.evaluate(), stored?.evaluate());
}

/** Includes the id fields of a link, because not every change of the related record also sets the link's own field. */
function getChangeEvents(record: TarvoBean, name: string): string {
  const ids = record.fieldsOfType('relate').filter(({ link, id_name }) => link === name && id_name);
  return [name, ...ids.map(({ id_name }) => id_name)].map((each) => `change:${each}`).join(' ');
}

/** Returns whether related records are entered together with the record. */
function hasOwnRelated(record: TarvoBean, link: string): boolean {
  const isLink = record.getFieldDefinition(link)?.type === 'link';
  return isLink && (record.isNew() || getCollectionFieldOf(record, link) !== undefined);
}
