import type { EventHandler } from 'backbone';
import { isPlainObject } from 'lodash-es';
import type { Value } from '../../expressions/index';
import { isTruthy } from '../../expressions/values';
import { callSafely } from '../../framework/call-safely';
import type { Field } from '../../framework/components/field';
import { type FieldNotes, FieldStates } from '../../framework/components/field-states';
import { watchEntries } from '../../framework/components/watch-entries';
import { Emitter } from '../../framework/emitter';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { assignToUserName } from './actions';
import type { AbstractAction } from './added-actions';
import { type ActionDefinition, isOnlyAboutLinks, readDependency } from './dependency';
import { startListRules } from './list-rules';
import { RecordContext } from './record-context';
import { RecordRules } from './record-rules';
import { type RuledView, RuleRunner } from './rule-runner';

/**
 * Applies the server's rules to the fields of a view, for one record or for all records of a list, until it is disposed.
 * Extensions know it by this name, and as `qxContext` of a view: with it, they read and change fields as the rules do.
 */
export class DorvaneExpressionContext extends RecordContext {
  readonly view: RuledView;
  readonly collection?: BeanCollection;
  readonly #runner: RuleRunner;
  /** Listens to changes until the context is disposed. */
  readonly #listener = new Emitter();
  /** What `addListener` has added. */
  readonly #callbacks: { name: string; callback: EventHandler; scope: unknown }[] = [];
  /** For a list: what extensions' actions get for each record. */
  readonly #ofRecords = new Map<TarvoBean, DorvaneExpressionContext>();
  /** Extensions' actions, which can remember something until the view closes. */
  readonly addedActions = new Map<ActionDefinition, AbstractAction>();

  /** Without a record, the rules apply to the whole collection. */
  constructor(view: RuledView, record?: TarvoBean, collection?: BeanCollection) {
    super(record);
    this.view = view;
    this.collection = collection;
    this.#runner = new RuleRunner(view, {
      isOfList: !record,
      getContext: (each) => (each === record ? this : this.#getContextOf(each)),
    });
  }

  /** Starts the rules. */
  initialize(definitions: unknown[]): void {
    this.#runner.setRules(definitions.map(readDependency));
    this.view.fieldStates ??= new FieldStates();
    if (this.model) new RecordRules(this.model, this.#runner, this.#listener).start();
    else if (this.collection)
      startListRules(this.collection, this.view.fieldStates, this.#runner, this.#listener);
    const { view } = this;
    if (!(view instanceof Emitter)) return;
    this.#tellOfStart(view);
    this.#listener.listenTo(view, 'render', () => this.#tellOfStart(view));
  }

  /** Extensions can change what each rule has given a new record, or has done because of its related records. */
  #tellOfStart(view: Emitter): void {
    const record = this.model;
    if (!record) return;
    for (const rule of this.#runner.rules)
      if (record.isNew() || isOnlyAboutLinks(rule, record)) view.trigger('korvellogic:initialize');
  }

  dispose(): void {
    this.#listener.stopListening();
    for (const context of this.#ofRecords.values()) context.dispose();
  }

  #getContextOf(record: TarvoBean): DorvaneExpressionContext {
    const known = this.#ofRecords.get(record);
    const context = known ?? new DorvaneExpressionContext(this.view, record, this.collection);
    this.#ofRecords.set(record, context);
    return context;
  }

  // For extensions

  /** Assigns the record to the user with this user name. The field has no effect. */
  setAssignedUserName(_field: string, userName: string): void {
    const record = this.model;
    if (!record) return;
    const assign = () => assignToUserName(record, () => userName);
    const isUntouched = watchEntries(this.view, record);
    // Keep what the user has chosen in the meantime.
    this.#runner.attempt(record, 'assigned user', assign, () => {
      if (isUntouched('assigned_user_name')) assign();
    });
  }

  /** Sets a value as if it were the result of a formula, which is never an object. */
  setValue(name: string, value: Value): void {
    if (this.model && !isPlainObject(value)) this.#runner.values.set(this.model, name, value);
  }

  getField(name: string): Field | undefined {
    return this.view.getField?.(name, this.model);
  }

  getElement(name: string): JQuery | undefined {
    return this.getField(name)?.$el;
  }

  /** Calls back when the value changes, until the view closes. Adding the same callback again changes nothing. */
  addListener(name: string, callback: EventHandler, scope?: unknown): void {
    // A form's record can be part of a list, which passes on the changes of all its records.
    const source = this.model ?? this.collection;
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
    if (!this.model) return;
    this.view.fieldStates ??= new FieldStates();
    this.view.fieldStates.note(this.model, name, notes);
    this.view.onFieldStatesChange(this.model, [name]);
  }

  addClass(name: string, className: string): void {
    this.getElement(name)?.addClass(className);
  }

  removeClass(name: string, className: string): void {
    this.getElement(name)?.removeClass(className);
  }
}
