import type { ActionSubject, BuiltInActions } from '../../ui/record-actions/built-in-actions';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { type ActionRow, formActions, recordActions, screenActions } from './action-table';
import { buildPdfActions } from './pdf-actions';
import { buildSearchActions } from './search-actions';

export function buildRecordActions(subject: ActionSubject): RecordAction[] {
  return buildActions(recordActions, subject);
}

export function buildRightMenuActions(subject: ActionSubject): RecordAction[] {
  const searchActions = subject.model.module === 'Search' ? buildSearchActions() : [];
  return [...buildActions(screenActions, subject), ...buildPdfActions(subject.model), ...searchActions];
}

export function buildEditMenuActions(subject: ActionSubject): RecordAction[] {
  return buildActions(formActions, subject);
}

/** The rows as actions for one record or list. What is out of place stays among them: extensions may show it. */
function buildActions(rows: ActionRow[], { model }: ActionSubject): RecordAction[] {
  return rows.map(({ behindLink, describe, ...action }) => {
    const isOutOfPlace = behindLink !== undefined && behindLink !== Boolean(model.link);
    const described: RecordAction = { ...action, ...describe?.(model) };
    // Not as a fixed state: what an extension says of it counts.
    const stateHandlers = { ...described.stateHandlers, isVisible: () => false };
    return isOutOfPlace ? { ...described, stateHandlers } : described;
  });
}

/** The app's own actions, as the places that offer them ask for them. */
export const builtInActions: BuiltInActions = {
  buildRecordActions,
  buildRightMenuActions,
  buildEditMenuActions,
};
