import { NavigationInitiator } from './navigation-initiator';
import type { StepRecord } from './step-record';

/** The screens, by step id, that the user had left last when another one was opened. */
export interface ContextRefs {
  /** A list. */
  contextList?: number;
  /** A dashboard, or a record with a dashboard. */
  contextRec?: number;
}

/** A move from one step to the next. */
export interface Move {
  from: StepRecord;
  /** The step behind the one that is left. */
  behind?: StepRecord;
  to: StepRecord;
  /** The step that is left gives way to the new one. */
  isReplacing: boolean;
}

const { UP, LIST, DASHLET_LIST, SAVE, DASHBOARD } = NavigationInitiator;
const STEPS_WITH_DASHLET_LISTS = ['home-dashboard-dashlet', 'record-dashboard-dashlet', 'double-dashboard'];
const DASHLET_STEPS = ['home-dashboard-dashlet', 'record-dashboard-dashlet'];
/** A record made on one of these over a record's screen belongs to that record. */
const QUICK_CREATE_STEPS = ['relationships-create', 'record-createRelatedCall'];

/** Notes the list or the dashboard that a move leaves behind. */
export function updateContextRefs(refs: ContextRefs, { from, to }: Move): ContextRefs {
  if (to.initiator === UP) return restoreContextRefs(refs, to);
  if (isListStep(from, to)) return { ...refs, contextList: from.id };
  const isDashboardOpened =
    from.stepDef?.stepType === 'DETAIL' && to.stepDef?.name === 'record-dashboard-dashlet';
  if (from.stepDef?.name === 'home-dashboard' || isDashboardOpened) return { ...refs, contextRec: from.id };
  return refs;
}

/** Takes over what a step noted when it was opened. */
export function restoreContextRefs(refs: ContextRefs, step: ContextRefs): ContextRefs {
  return {
    contextList: step.contextList ?? refs.contextList,
    contextRec: step.contextRec ?? refs.contextRec,
  };
}

/** The id of the step that Up leads to from the new one. */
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

/** On a dashboard, only what is opened from a list in it makes it a list. */
function isListStep(from: StepRecord, to: StepRecord): boolean {
  const isDashletList = to.initiator === DASHLET_LIST && isStep(from, STEPS_WITH_DASHLET_LISTS);
  return from.stepDef?.stepType === 'LIST' || isDashletList;
}

function isStep({ stepDef }: StepRecord, names: string[]): boolean {
  return Boolean(stepDef && names.includes(stepDef.name));
}
