import { ExpressionParser } from '../../expressions/index';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

const parser = new ExpressionParser();

/** A rule from the server: when one of the trigger fields changes, the condition decides which actions run. */
export interface Dependency {
  condition: string;
  /** Fields of the record, or links to related records. */
  triggerFields: string[];
  /** The rule also runs when the record is loaded, not only when it changes. */
  isOnLoad: boolean;
  actions: ActionDefinition[];
  /** Actions that run if the condition doesn't hold. */
  notActions: ActionDefinition[];
}

export interface ActionDefinition {
  action: string;
  params: Record<string, unknown>;
}

/** Returns whether the user can edit records in a view. */
export function isEditing({ name }: { name: string }): boolean {
  return ['edit', 'create'].includes(name);
}

/** Returns the module's rules for this kind of view. */
export function getModuleRules(module: string, view: { name: string }): unknown[] {
  const kind = isEditing(view) ? 'edit' : 'view';
  return toList(app.metadata.getModule(module, 'dependencies')).filter((dependency) => {
    const hooks = toList(membersOf(dependency).hooks);
    return hooks.includes('all') || hooks.includes(kind);
  });
}

export function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Reads a rule from the server's metadata. */
export function readDependency(definition: unknown): Dependency {
  const { trigger, triggerFields, onload, actions, notActions } = membersOf(definition);
  const condition = typeof trigger === 'string' ? trigger : 'true';
  return {
    condition,
    triggerFields: triggerFields ? readNames(triggerFields) : parser.getFieldsFromExpression(condition),
    isOnLoad: Boolean(onload),
    actions: readActions(actions),
    notActions: readActions(notActions),
  };
}

/** Whether only related records trigger a rule, apart from loading the record. */
export function isOnlyAboutLinks({ isOnLoad, triggerFields }: Dependency, record: TarvoBean): boolean {
  return isOnLoad && triggerFields.every((name) => record.getFieldDefinition(name)?.type === 'link');
}

/** Reads a list of names, or a single one. Servers send a list with gaps as an object. */
function readNames(names: unknown): string[] {
  return typeof names === 'string' ? [names] : Object.values(membersOf(names)).map(String);
}

function readActions(definitions: unknown): ActionDefinition[] {
  const list: unknown[] = Array.isArray(definitions) ? definitions : [];
  return list.map(membersOf).map(({ action, params }) => ({
    action: String(action),
    params: membersOf(params),
  }));
}

/** Returns the formulas of a rule. They can refer to fields and related records. */
export function getFormulas({
  condition,
  actions,
  notActions,
}: Dependency): [formula: string, target: string][] {
  const ofActions = [...actions, ...notActions].flatMap(({ params }) =>
    Object.values(params).map((value): [string, string] => [String(value), String(params.target ?? '')]),
  );
  return [[condition, ''], ...ofActions];
}
