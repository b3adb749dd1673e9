import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { askEither } from './ask-either';
import { nameSeveral } from './names-in-sentences';

/**
 * Selected records can leave the visible part of a list, for example when the server's page replaces the phone's. Asks
 * whether an action includes them. Returns false if the user closes the question.
 */
export async function askAboutUnseenRecords(
  unseen: TarvoBean[],
  leaveOut: (records: TarvoBean[]) => void,
): Promise<boolean> {
  if (!unseen.length) return true;
  const question = `${app.lang.get('LBL_MOBILE_SELECTION_UNSEEN')}\n\n${nameSeveral(unseen)}`;
  const buttonLabels = ['LBL_MOBILE_SELECTION_LEAVE_OUT', 'LBL_MOBILE_SELECTION_INCLUDE'].map((label) =>
    app.lang.get(label),
  );
  const areIncluded = await askEither(question, { buttonLabels, safeButton: 0 });
  if (areIncluded === false) leaveOut(unseen);
  return areIncluded !== undefined;
}
