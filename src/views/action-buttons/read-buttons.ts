/*
 * Turns loosely typed definitions into buttons with their steps. Both levels go through
 * `readEntries`, which drops an entry when its reader returns undefined, so a button that loses
 * all its steps is dropped too. Nothing is sorted here; `orderNumber` is only passed on.
 */
import type { ActionButton, ButtonAction } from '../../fields/actionbutton/action-button';
import { membersOf } from '../../framework/utils/members';
import { isTrue } from './formulas';

/** Reads buttons from the server's definitions. Leaves out invalid ones. */
export function readButtons(definitions: unknown): ActionButton[] {
  return readEntries(definitions, ({ buttonId, properties, actions, orderNumber }) => {
    const { label, isDependent, formula, stopOnError } = membersOf(properties);
    const steps = readEntries(actions, readAction);
    if (!buttonId || !label || !steps.length) return undefined;
    // `isExpected` takes an undefined formula as true, so only dependent buttons get one.
    return {
      buttonId: String(buttonId),
      label: String(label),
      formula: isTrue(isDependent) ? String(formula ?? '') : undefined,
      stopOnError: isTrue(stopOnError),
      orderNumber: Number(orderNumber) || 0,
      actions: steps,
    };
  });
}

function readAction(definition: Record<string, unknown>, key: string): ButtonAction | undefined {
  const { id, actionType, properties, orderNumber } = definition;
  if (!actionType) return undefined;
  // Without an id, the step takes its key in the definitions.
  return {
    id: String(id ?? key),
    orderNumber: Number(orderNumber) || 0,
    actionType: String(actionType),
    properties: membersOf(properties),
  };
}

function readEntries<Item>(
  definitions: unknown,
  read: (members: Record<string, unknown>, key: string) => Item | undefined,
): Item[] {
  return Object.entries(membersOf(definitions)).flatMap(([key, entry]) => read(membersOf(entry), key) ?? []);
}
