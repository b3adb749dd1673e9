/*
 * A button's address is used as it stands or first calculated by the server, which gets the
 * formula with the record's module and id.
 */
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { ActionHandler } from './action-buttons';
import { askServer, demandDone } from './action-failure';
import { askForButtons, isTrue } from './formulas';

const NAME = 'buildUrlTempField';

/** Opens a URL in the browser. It can contain values of the record. */
export const openAddress: ActionHandler = async ({ calculated, url, formula }, { model, isOnShow }) => {
  const address = isTrue(calculated)
    ? await askServer(model, [String(formula)], () => evaluate(formula, model))
    : url;
  // Asked only after the wait, because the user can leave the screen while the server calculates.
  demandDone(isOnShow());
  if (address) await app.deviceServices.openUrl(String(address));
};

/**
 * The answer is read under the same key that the request sets.
 */
async function evaluate(formula: unknown, { module, id }: { module: string; id?: string }): Promise<unknown> {
  const answer = await askForButtons('evaluateCalculatedUrl', {
    keepTempFieldForCalculatedURL: { [NAME]: { targetField: NAME, formula } },
    recordType: module,
    recordId: id,
  });
  return membersOf(answer[NAME]).value;
}
