import { isEqual, isNil, uniqueId } from 'lodash-es';
import { app } from '../../framework/app';
import type { View } from '../../framework/components/view';
import { watchEntries } from '../../framework/components/watch-entries';
import { isSetByServer } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ACTIONS, type ActionRun } from './actions';
import { runAddedAction } from './added-actions';
import { type ActionDefinition, type Dependency, getFormulas, isEditing } from './dependency';
import type { DorvaneExpressionContext } from './dorvane-expression-context';
import { ValueUnknown } from './record-formulas';
import { RuleValues } from './rule-values';
import { AnswerMissing, ServerAnswers } from './server-answers';

/** What the rules need from the view whose fields they control. */
export type RuledView = Pick<View, 'name' | 'disposed' | 'fieldStates' | 'onFieldStatesChange' | 'isTyping'> &
  Partial<Pick<View, 'getField'>>;

/** Why a rule runs: the record was loaded, a draft was restored in it, or somebody changed it. */
export type Cause = 'load' | 'draft' | 'change';

interface RunnerOptions {
  /** The rules apply to all records of a list. */
  isOfList: boolean;
  /** What extensions' actions get for a record. */
  getContext: (record: TarvoBean) => DorvaneExpressionContext;
}

/**
 * Runs the server's rules: evaluates their conditions, and carries out their actions. The state of fields goes to the
 * view's `fieldStates`. Values are only set in records that are being edited. `RecordRules` and `startListRules` decide when
 * rules run.
 */
export class RuleRunner {
  rules: Dependency[] = [];
  readonly values: RuleValues;
  readonly #view: RuledView;
  readonly #options: RunnerOptions;
  readonly #isEditing: boolean;
  /** Distinguishes the pending rules of this view from those of other views for the same record. */
  readonly #id = uniqueId('rules');
  /** Fields whose new state the view doesn't show yet. */
  readonly #noted = new Set<string>();
  /** Errors that were already logged. Each is logged once, not for every record and change. */
  readonly #reported = new Set<string>();

  constructor(view: RuledView, options: RunnerOptions) {
    this.#view = view;
    this.#options = options;
    this.#isEditing = isEditing(view);
    this.values = new RuleValues(!options.isOfList);
  }

  setRules(rules: Dependency[]): void {
    this.rules = rules;
    this.values.prepare(rules.flatMap(getFormulas));
  }

  /** Runs the rules that are due when a record was loaded. */
  runOnLoad(record: TarvoBean): void {
    for (const rule of this.rules) {
      if (rule.isOnLoad || (record.isNew() && this.#isEditing)) this.run(rule, record, 'load');
    }
  }

  run(rule: Dependency, record: TarvoBean, cause: Cause): void {
    const before = { ...record.attributes };
    const run = (isUntouched = (_target: string) => true) => {
      for (const action of this.#getDueActions(rule, record)) {
        const isStillDue = () => this.#getDueActions(rule, record).includes(action);
        this.#act(action, record, cause, isStillDue, isUntouched);
      }
    };
    this.attempt(record, `rule ${this.rules.indexOf(rule)} ${cause}`, run, () => {
      const present = { ...record.attributes };
      run((target) => isEqual(present[target], before[target]) && !this.#view.isTyping(target, record));
    });
    this.#showStates(record);
  }

  #getDueActions({ condition, actions, notActions }: Dependency, record: TarvoBean): ActionDefinition[] {
    const isMet = this.values.evaluate(condition, record, '');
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
      const isAdded = runAddedAction(definition, run, () => this.#options.getContext(record));
      if (!isAdded) ACTIONS.get(action)?.(run, params);
    };
    this.attempt(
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
  attempt(record: TarvoBean, purpose: string, act: () => void, actLater = act): void {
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
        this.attempt(record, purpose, actLater);
        this.#showStates(record);
      };
      const postpone = () => answers.postpone(key, goOn);
      if (error.arrival) answers.wait(key, error.arrival, goOn, postpone);
      else postpone();
    }
  }

  #createRun(record: TarvoBean, target: string, canSetValue: () => boolean): ActionRun {
    return {
      record,
      target,
      evaluate: (formula) => this.values.evaluate(formula, record, target),
      calculate: (formula) => this.values.calculate(formula, record, target),
      leaveToServer: (formula) => this.values.leaveToServer(formula, record, target),
      canSetValue,
      setValue: (value) => this.values.set(record, target, value),
      note: (notes) => {
        if (this.#view.fieldStates?.note(record, target, notes)) this.#noted.add(target);
      },
    };
  }

  #showStates(record: TarvoBean): void {
    const names = [...this.#noted];
    this.#noted.clear();
    // In a list, the item is just being rendered and picks up the state by itself.
    if (names.length && !this.#options.isOfList) this.#view.onFieldStatesChange(record, names);
  }

  /** Viewing a record must not change it. A restored draft already has the values that rules and the user gave it. */
  #canSetValue(record: TarvoBean, target: string, cause: Cause): boolean {
    const isNew = record.isNew();
    if (cause === 'draft' && !isSetByServer(record, target)) return false;
    const isDue = this.#isEditing && (cause !== 'load' || (isNew && !isGiven(record, target)));
    // The user also sees what the server makes of a total that they may not change.
    const isFollowed = !isNew && isSetByServer(record, target);
    return isDue && (isFollowed || app.acl.hasAccessToModel(isNew ? 'create' : 'edit', record, target));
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
