import type { Value } from '../../expressions/values';
import type { ActionRun } from './actions';
import type { ActionDefinition } from './dependency';
import type { DorvaneExpressionContext } from './dorvane-expression-context';

/**
 * For extensions: the base class of their own actions. It gets the parameters of the server's rule; pass on the field that
 * the action changes with `super(params.target)`.
 */
export class AbstractAction {
  target: string;
  context?: DorvaneExpressionContext;
  #run?: ActionRun;

  constructor(target: string) {
    this.target = target;
  }

  exec(): void {}

  setContext(context: DorvaneExpressionContext, run?: ActionRun): void {
    this.context = context;
    this.#run = run;
  }

  evalExpression(formula: string): Value | undefined {
    return this.#run?.evaluate(formula);
  }

  /** Whether the rule may change the field's value now. It may not when the user only views the record. */
  canSetValue(): boolean {
    return this.#run?.canSetValue() ?? false;
  }
}

/**
 * Extensions add their actions: a rule with the action "Greet" runs `KORVEL.forms.GreetAction`. A class with the name of one
 * of the app's actions replaces it.
 */
export const forms = {
  AbstractAction,
  // The app doesn't highlight values that rules set.
  FlashField() {},
  markField() {},
  unmarkField() {},
};

/** Returns false if no extension has added this action. */
export function runAddedAction(
  definition: ActionDefinition,
  run: ActionRun,
  getContext: () => DorvaneExpressionContext,
): boolean {
  const Action = Reflect.get(forms, `${definition.action}Action`);
  if (!Action) return false;
  const context = getContext();
  const action = context.addedActions.get(definition) ?? new Action(definition.params);
  context.addedActions.set(definition, action);
  action.setContext(context, run);
  action.exec();
  return true;
}
