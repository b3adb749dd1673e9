import { ExpressionParser } from '../../expressions/index';
import { membersOf } from '../../framework/utils/members';

const parser = new ExpressionParser();

/** A rule of the server: when one of the fields changes and the condition holds, something is done to others. */
export interface Dependency {
  condition: string;
  /** Fields of the record, or links whose records count. */
  triggers: string[];
  /** Applies as soon as the record is there, not only when it changes. */
  isOnLoad: boolean;
  actions: ActionDefinition[];
  /** What is done when the condition doesn't hold. */
  notActions: ActionDefinition[];
}

export interface ActionDefinition {
  action: string;
  params: Record<string, unknown>;
}

/** Whether records are changed in a view. */
export function isEditing({ name }: { name: string }): boolean {
  return ['edit', 'create'].includes(name);
}

/** Reads a rule as the server describes it. */
export function readDependency(definition: unknown): Dependency {
  const { trigger, triggerFields, onload, actions, notActions } = membersOf(definition);
  const condition = typeof trigger === 'string' ? trigger : 'true';
  const triggers = Array.isArray(triggerFields)
    ? triggerFields.map(String)
    : parser.getFieldsFromExpression(condition);
  return {
    condition,
    triggers,
    isOnLoad: Boolean(onload),
    actions: readActions(actions),
    notActions: readActions(notActions),
  };
}

function readActions(definitions: unknown): ActionDefinition[] {
  const list: unknown[] = Array.isArray(definitions) ? definitions : [];
  return list.map(membersOf).map(({ action, params }) => ({
    action: String(action),
    params: membersOf(params),
  }));
}

/** The texts in which a rule can name fields and related records. */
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
