import { app } from '../../framework/app';
import type { ActionHandler } from './action-buttons';
import { demandAccess } from './action-failure';
import { readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { demandValid, refresh, saveUnseen, tellOfSuccess } from './save-values';

const FAILURE = 'LBL_ACTION_UPDATE_FAILURE';

/** Changes fields of a record: at once, or in its form, where the user has the last word. */
export const updateRecord: ActionHandler = async ({ fieldsToBeUpdated, autoSave }, { model, view }) => {
  const { id, module } = model;
  const entries = readEntries(model, fieldsToBeUpdated);
  const isAllowed = entries.every(({ field }) => app.acl.hasAccessToModel('edit', model, field.name));
  demandAccess(model.hasEditAccess() && isAllowed);
  const values = await resolveEntries(entries, { source: model, label: FAILURE });
  if (!isTrue(autoSave)) {
    if (view.isEditView()) model.set(values);
    else app.controller.navigate({ url: `${module}/${id}/edit`, data: { updateFields: values } });
    return;
  }
  const fields = Object.keys(values);
  const changed = app.data.createBean(module, { id, ...values });
  await demandValid(changed, FAILURE, fields);
  await saveUnseen(changed, { fields });
  tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
  await refresh(model);
};
