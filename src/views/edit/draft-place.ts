import { app } from '../../framework/app';
import { toPlain } from '../../framework/records/remembered-values';
import type { Opening } from '../actions/dynamic-forms';
import type { DraftPlace } from './drafts';

/** Where a screen on top of the current one opens again. Called before it opens. */
export function describePlace(opening: Opening): DraftPlace {
  const { history } = app.navigation;
  const address = history.getCurrentUrl();
  const place = app.controller.layoutManager.getOpenings().length + 1;
  const data = toPlain(history.getData(address));
  return { address, data, module: opening.module, isNew: false, place, opening };
}
