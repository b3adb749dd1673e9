import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import { View } from '../../framework/components/view';
import type { Plugin } from '../../framework/records/plugin-manager';
import { membersOf } from '../../framework/utils/members';
import { getFormulas, getModuleRules, readDependency, toList } from './dependency';
import { DorvaneExpressionContext } from './dorvane-expression-context';

declare module '../../framework/components/view' {
  interface View {
    /** Reads and changes the fields of the view as the server's rules do. For extensions. */
    qxContext?: DorvaneExpressionContext;
  }
}

const parser = new ExpressionParser();
const contexts = new WeakMap<object, DorvaneExpressionContext>();

/** Applies the server's field rules in views that list this plugin. See `TarvoView`. */
export const korvelLogicPlugin: Plugin = {
  onAttach: (view) => {
    if (!(view instanceof View)) return;
    view.once('init', () => startRules(view));
    Object.defineProperty(view, 'qxContext', { get: () => getRules(view), configurable: true });
  },
  onDetach: (view) => contexts.get(view)?.dispose(),
};

function startRules(view: View): void {
  const dependencies = getDependencies(view);
  if (!dependencies.length) return;
  view.context.addFields(getFieldsToLoad(view, dependencies));
  getRules(view).initialize(dependencies);
}

function getRules(view: View): DorvaneExpressionContext {
  const present = contexts.get(view);
  if (present) return present;
  const { model, collection, context } = view;
  // The context of a list also has a record, but it isn't shown.
  const record = model?.id || context.isCreate() ? model : undefined;
  const rules = new DorvaneExpressionContext(view, record, collection);
  contexts.set(view, rules);
  return rules;
}

/** Returns the rules of the view itself and the module's rules for this kind of view. */
function getDependencies(view: View): unknown[] {
  const { meta, module = '' } = view;
  return [...toList(membersOf(meta).dependencies), ...getModuleRules(module, view)];
}

/** Returns the fields that the rules read. They must be loaded even if the view doesn't show them. */
function getFieldsToLoad({ module = '' }: View, dependencies: unknown[]): string[] {
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  const names = dependencies
    .map(readDependency)
    .flatMap(getFormulas)
    .flatMap(([formula]) => parser.getFieldsFromExpression(formula));
  return [...new Set(names)].filter((name) => Object.hasOwn(fields, name) && fields[name]?.type !== 'link');
}
