import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { ActionHandler } from './action-buttons';
import { demandDone } from './action-failure';
import { isTrue } from './formulas';

/** Lets the server merge the record into a template. */
export const mergeTemplate: ActionHandler = async ({ id, pdf }, { model, step }) => {
  demandDone(checkConnection('merge-offline'));
  const template = app.data.createBean('DocumentTemplates', { id: String(id) });
  const [area, failure] = await Promise.all([
    app.areas.loadForUser('documentMerges'),
    template.fetchAsync({ params: { skipOfflineRead: true } }).then(
      () => undefined,
      (error) => error,
    ),
  ]);
  if (failure) {
    // The administrator can't help with a lost connection, and the user has already been told of it.
    const isMissing = app.error.isAccessError(failure);
    if (isMissing) await app.dialogs.showAlert(app.lang.get('LBL_ACTIONBUTTON_DOC_MERGE_NO_TEMPLATE'));
  }
  const way = isTrue(pdf) ? 'convert' : 'merge';
  demandDone(!failure && (await area?.performDocMerge(model, way, template.attributes)) === true);
  // The phone can close the app while this is open.
  step.isDone = true;
  step.text = app.lang.get('LBL_ACTIONBUTTON_DOC_MERGE_STARTED');
  await app.dialogs.showAlert(step.text, { title: '' });
};
