import { NavigationInitiator } from './navigation-initiator';
import type { StepRecord } from './step-record';

/** Step ids of the list and the dashboard that the user has left most recently. */
export interface ContextRefs {
  /** A list. */
  contextList?: number;
  /** A dashboard, or a record with a dashboard. */
  contextRec?: number;
}

/** A navigation from one step to the next. */
export interface Move {
  from: StepRecord;
  /** The step before `from` in the history. */
  behind?: StepRecord;
  to: StepRecord;
  /** The new step replaces `from` in the history. */
  isReplacing: boolean;
}

const { UP, LIST, DASHLET_LIST, SAVE, DASHBOARD } = NavigationInitiator;
/** Dashlets of a record. It can have been opened through the link of another one. */
const RECORD_DASHLET_STEPS = ['record-dashboard-dashlet', 'linked-list-dashboard'];
const DASHLET_STEPS = ['home-dashboard-dashlet', ...RECORD_DASHLET_STEPS];
const STEPS_WITH_DASHLET_LISTS = [...DASHLET_STEPS, 'double-dashboard'];
/** Steps that create a related record. When opened from a record, Up from the new record leads back to that record. */
const QUICK_CREATE_STEPS = ['relationships-create', 'record-createRelatedCall'];

/** Remembers the list or dashboard that the user is leaving. */
export function updateContextRefs(refs: ContextRefs, { from, to }: Move): ContextRefs {
  if (to.initiator === UP) return restoreContextRefs(refs, to);
  if (isListStep(from, to)) return { ...refs, contextList: from.id };
  const isDashboardOpened = from.stepDef?.stepType === 'DETAIL' && isStep(to, RECORD_DASHLET_STEPS);
  if (from.stepDef?.name === 'home-dashboard' || isDashboardOpened) return { ...refs, contextRec: from.id };
  return refs;
}

/** Restores the references that a step stored when it was opened. */
export function restoreContextRefs(refs: ContextRefs, step: ContextRefs): ContextRefs {
  return {
    contextList: step.contextList ?? refs.contextList,
    contextRec: step.contextRec ?? refs.contextRec,
  };
}

/** Returns the id of the step that Up leads to from the new step. */
export function findUpParent({ from, behind, to, isReplacing }: Move, refs: ContextRefs): number | undefined {
  const usual = isReplacing ? from.upParentId : from.id;
  const isRecord = to.stepDef?.stepType === 'DETAIL' || to.stepDef?.stepType === 'ACTION';
  const isQuickCreate = isStep(from, QUICK_CREATE_STEPS) && behind?.stepDef?.stepType === 'DETAIL';
  switch (to.initiator) {
    case UP:
      return to.upParentId;
    case LIST:
    case DASHLET_LIST:
      return isRecord ? refs.contextList : usual;
    case SAVE:
      return isRecord && !isQuickCreate ? refs.contextList : usual;
    case DASHBOARD:
      return isStep(from, DASHLET_STEPS) ? refs.contextRec : usual;
    default:
      return usual;
  }
}

/**
 * A dashboard only counts as a list if the user opens something from one of its list dashlets. Every screen counts while a list
 * lies on top of it, which returns together with the screen.
 */
function isListStep(from: StepRecord, to: StepRecord): boolean {
  const isDashletList = to.initiator === DASHLET_LIST && isStep(from, STEPS_WITH_DASHLET_LISTS);
  return from.stepDef?.stepType === 'LIST' || isDashletList || Boolean(from.openings?.length);
}

function isStep({ stepDef }: StepRecord, names: string[]): boolean {
  return Boolean(stepDef && names.includes(stepDef.name));
}
