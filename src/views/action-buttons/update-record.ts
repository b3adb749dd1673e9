import { app } from '../../framework/app';
import type { ActionHandler } from './action-buttons';
import { demandAccess } from './action-failure';
import { readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { demandValid, refresh, saveUnseen, tellOfSuccess } from './save-values';

const FAILURE = 'LBL_ACTION_UPDATE_FAILURE';

/** Changes fields of a record. Saves them at once, or opens the record's form so that the user can check them first. */
export const updateRecord: ActionHandler = async ({ fieldsToBeUpdated, autoSave }, { model, view }) => {
  const { id, module } = model;
  const entries = readEntries(model, fieldsToBeUpdated);
  const isAllowed = entries.every(({ field }) => app.acl.hasAccessToModel('edit', model, field.name));
  demandAccess(model.hasEditAccess() && isAllowed);
  const isOnShow = app.controller.layoutManager.watchShown();
  const values = await resolveEntries(entries, { source: model, label: FAILURE });
  if (!isTrue(autoSave)) {
    if (view.isEditView()) model.set(values);
    else if (isOnShow())
      app.controller.navigate({ url: `${module}/${id}/edit`, data: { updateFields: values } });
    return;
  }
  const fields = Object.keys(values);
  const changed = app.data.createBean(module, { id, ...values });
  await demandValid(changed, FAILURE, fields);
  await saveUnseen(model, values);
  tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
  await refresh(model);
};
