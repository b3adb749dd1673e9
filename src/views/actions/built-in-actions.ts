import type { ActionSubject, BuiltInActions } from '../../ui/record-actions/built-in-actions';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { type ActionRow, formActions, recordActions, screenActions } from './action-table';
import { buildPdfActions } from './pdf-actions';
import { archiveMail, buildSearchActions } from './search-actions';

export function buildRecordActions(subject: ActionSubject): RecordAction[] {
  return buildActions(recordActions, subject);
}

export function buildRightMenuActions(subject: ActionSubject): RecordAction[] {
  const createActions = subject.model.module === 'Search' ? buildSearchActions() : [archiveMail];
  return [...buildActions(screenActions, subject), ...buildPdfActions(subject.model), ...createActions];
}

export function buildEditMenuActions(subject: ActionSubject): RecordAction[] {
  return buildActions(formActions, subject);
}

/**
 * Converts the rows to actions for a record or list. Unsuitable actions are only hidden, because extensions may show
 * them.
 */
function buildActions(rows: ActionRow[], { model }: ActionSubject): RecordAction[] {
  return rows.map(({ behindLink, describe, ...action }) => {
    const isOutOfPlace = behindLink !== undefined && behindLink !== Boolean(model.link);
    const described: RecordAction = { ...action, ...describe?.(model) };
    // Use a state handler instead of a fixed state, so that extensions can override it.
    const stateHandlers = { ...described.stateHandlers, isVisible: () => false };
    return isOutOfPlace ? { ...described, stateHandlers } : described;
  });
}

/** The app's built-in actions, in the form that action menus expect. */
export const builtInActions: BuiltInActions = {
  buildRecordActions,
  buildRightMenuActions,
  buildEditMenuActions,
};
