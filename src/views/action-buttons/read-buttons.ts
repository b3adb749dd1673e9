import { sortBy } from 'lodash-es';
import type { ActionButton, ButtonAction } from '../../fields/actionbutton/action-button';
import { membersOf } from '../../framework/utils/members';
import { isTrue } from './formulas';

/** Reads buttons as the server describes them, in their order. Those that make no sense are left out. */
export function readButtons(definitions: unknown): ActionButton[] {
  return readSorted(definitions, ({ buttonId, properties, actions }) => {
    const { label, isDependent, formula, stopOnError } = membersOf(properties);
    const steps = readSorted(actions, readAction);
    if (!buttonId || !label || !steps.length) return undefined;
    return {
      buttonId: String(buttonId),
      label: String(label),
      formula: isTrue(isDependent) ? String(formula ?? '') : undefined,
      stopOnError: isTrue(stopOnError),
      actions: steps,
    };
  });
}

function readAction({ id, actionType, properties }: Record<string, unknown>): ButtonAction | undefined {
  if (!actionType) return undefined;
  return { id: String(id ?? ''), actionType: String(actionType), properties: membersOf(properties) };
}

function readSorted<Item>(
  definitions: unknown,
  read: (members: Record<string, unknown>) => Item | undefined,
): Item[] {
  const entries = Object.values(membersOf(definitions)).map(membersOf);
  return sortBy(entries, ({ orderNumber }) => Number(orderNumber) || 0).flatMap((entry) => read(entry) ?? []);
}
