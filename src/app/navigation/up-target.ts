import { app } from '../../framework/app';
import { readAddress, type ScreenAddress } from './screen-address';
import type { RouteOptions, Step } from './step';
import type { StepRecord } from './step-record';

/** A screen above another one: either a step of the history, or an address derived from the order of steps. */
export type UpTarget = ScreenAddress & Partial<StepRecord>;

export interface UpWay {
  /** Missing if no screen above can be shown. */
  target?: UpTarget;
  /** The first step to remove from the history, because nothing leads back to it. */
  cutFrom?: StepRecord;
}

/** Finds the closest screen above the current one that can be shown. */
export function findUpWay(canBeShown: (target: UpTarget) => boolean): UpWay {
  const { history } = app.navigation;
  const current = history.getCurrentStep();
  if (!current) return {};
  let cutFrom: StepRecord | undefined;
  let target: UpTarget | undefined =
    history.getStepById(current.upParentId) ??
    getMappedTarget(current.stepDef, { ...app.controller.getScreenContext() });
  while (target && !canBeShown(target)) {
    const parent = history.getStepById(target.upParentId);
    cutFrom = parent ?? cutFrom;
    target = parent ?? getMappedTarget(target.stepDef, target.screenOptions);
  }
  return { target, cutFrom };
}

function getMappedTarget(step?: Step, options: RouteOptions = {}): UpTarget | undefined {
  const above = step?.getUpStep();
  return step && above
    ? readAddress(above.buildUrlFromTemplate(step.getMappedUpOptions(options)))
    : undefined;
}
