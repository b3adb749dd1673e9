import { app } from '../../framework/app';
import { toPlain } from '../../framework/records/remembered-values';
import type { DraftPlace } from './drafts';
import type { Opening } from './openings';

/**
 * The place of the next screen among those on top of the current one, which tells their drafts apart. The screen keeps it
 * even if one below doesn't return after a sync.
 */
export function getNextPlace(): number {
  return app.controller.layoutManager.getOpenings().length + 1;
}

/** Where a screen on top of the current one opens again. Called before it opens. */
export function describePlace(opening: Opening): DraftPlace {
  const { history } = app.navigation;
  const address = history.getCurrentUrl();
  const data = toPlain(history.getData(address));
  return { address, data, module: opening.module, isNew: false, place: getNextPlace(), opening };
}
