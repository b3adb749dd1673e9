import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import { View } from '../../framework/components/view';
import type { Plugin } from '../../framework/records/plugin-manager';
import { membersOf } from '../../framework/utils/members';
import { getFormulas, isEditing, readDependency } from './dependency';
import { DorvaneExpressionContext } from './dorvane-expression-context';

const parser = new ExpressionParser();
const contexts = new WeakMap<object, DorvaneExpressionContext>();

/** Puts the server's rules for fields to work in the views that name it: see `TarvoView`. */
export const korvelLogicPlugin: Plugin = {
  onAttach: (view) => {
    if (view instanceof View) view.once('init', () => startRules(view));
  },
  onDetach: (view) => contexts.get(view)?.dispose(),
};

function startRules(view: View): void {
  const dependencies = getDependencies(view);
  if (!dependencies.length) return;
  const { model, collection, context } = view;
  // The context of a list has a record too, which nobody sees.
  const record = model?.id || context.isCreate() ? model : undefined;
  const rules = new DorvaneExpressionContext(view, record, collection);
  contexts.set(view, rules);
  context.addFields(getFieldsToLoad(view, dependencies));
  rules.initialize(dependencies);
}

/** The rules of the view itself, and those of its module that are meant for such views. */
function getDependencies(view: View): unknown[] {
  const { meta, module = '' } = view;
  const kind = isEditing(view) ? 'edit' : 'view';
  const ofModule = toList(app.metadata.getModule(module, 'dependencies')).filter((dependency) => {
    const hooks = toList(membersOf(dependency).hooks);
    return hooks.includes('all') || hooks.includes(kind);
  });
  return [...toList(membersOf(meta).dependencies), ...ofModule];
}

function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The fields that the rules read: without them there is nothing to go by. */
function getFieldsToLoad({ module = '' }: View, dependencies: unknown[]): string[] {
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  const names = dependencies
    .map(readDependency)
    .flatMap(getFormulas)
    .flatMap(([formula]) => parser.getFieldsFromExpression(formula));
  return [...new Set(names)].filter((name) => Object.hasOwn(fields, name) && fields[name]?.type !== 'link');
}
