import { mapKeys, pickBy } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { ButtonAction } from '../../fields/actionbutton/action-button';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { canBeCopied } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { findNews } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isUnclear } from '../../offline/requests/failures';
import { getEditForm } from '../edit/edit-view';
import type { ActionHandler } from './action-buttons';
import { demandAccess, demandDone, demandKnown, fail } from './action-failure';
import type { ButtonRun, ButtonStep } from './button-run';
import { changesCurrency, loadWhole } from './currencies';
import { readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { demandValid, readValues, refresh, saveUnseen, tellOfSuccess } from './save-values';

const FAILURE = 'LBL_ACTION_UPDATE_FAILURE';

export function canUpdate({ fieldsToBeUpdated }: ButtonAction['properties'], model: TarvoBean): boolean {
  const entries = readEntries(model, fieldsToBeUpdated);
  const isAllowed = entries.every(({ field }) => app.acl.hasAccessToModel('edit', model, field.name));
  return model.hasEditAccess() && isAllowed;
}

/** Changes fields of a record. Saves them at once, or opens the record's form so that the user can check them first. */
export const updateRecord: ActionHandler = async (properties, { model, view, run, step, isOnShow }) => {
  const { fieldsToBeUpdated, autoSave } = properties;
  const { id, module } = model;
  demandAccess(canUpdate({ fieldsToBeUpdated }, model));
  const entries = readEntries(model, fieldsToBeUpdated);
  if (!entries.length) fail(app.lang.get('ERR_MOBILE_BUTTON_OUTDATED'), FAILURE);
  const isSaved = isTrue(autoSave);
  if (isSaved && (await hasArrived(model, run, step))) {
    step.text = tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
    await refresh(model);
    return;
  }
  const isInForm = view.isEditView() && !isSaved;
  // Another currency also converts the amounts that the screen doesn't show.
  const isWholeNeeded = !isInForm && entries.some(({ field }) => field.name === 'currency_id');
  const source = isWholeNeeded ? await loadWhole(model) : model;
  demandKnown(!isWholeNeeded || canBeCopied(source), FAILURE);
  const values = withLineItems(model, await resolveEntries(entries, { source, label: FAILURE }));
  const isConverted = changesCurrency(source, values, FAILURE);
  if (!isSaved) {
    const url = `${module}/${id}/edit`;
    if (isInForm) getEditForm(view)?.unsaved?.enterGiven(values, run.seen);
    else {
      demandDone(isOnShow());
      app.controller.navigate({ url, data: { updateFields: values, seen: run.seen } });
    }
    return;
  }
  const fields = Object.keys(values);
  const changed = app.data.createBean(module, { id, ...values });
  await demandValid(changed, FAILURE, fields);
  step.sent = values;
  await app.drafts?.write();
  try {
    await saveUnseen(model, values, run.seen, isConverted ? source : undefined);
    step.sent = undefined;
  } catch (error) {
    if (!(error instanceof HttpError && isUnclear(error))) {
      step.sent = undefined;
      throw error;
    }
    // If the server can't be asked now, the next attempt does it.
    if (!(await hasArrived(model, run, step).catch(() => false))) throw error;
    takeFailureText();
  }
  step.text = tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
  await refresh(model);
};

/** Whether the server has the values of a save without an answer. Then the user has seen them, too: they are their own. */
async function hasArrived(model: TarvoBean, run: ButtonRun, step: ButtonStep): Promise<boolean> {
  const { sent } = step;
  if (!sent) return false;
  const server = await readValues(model, Object.keys(sent));
  if (findNews(sent, server, (name) => model.getFieldDefinition(name)?.type).length) return false;
  Object.assign(run.seen, server);
  step.sent = undefined;
  return true;
}

/** A change of a deal's stage or date also goes to the open line items, even if its form doesn't have the field. */
function withLineItems(model: TarvoBean, values: Attributes): Attributes {
  if (!app.supportedFeatures.cascadeFieldEnabled || model.isNew()) return values;
  const copies = mapKeys(values, (_value, name) => `${name}_cascade`);
  return { ...values, ...pickBy(copies, (_value, name) => model.getFieldDefinition(name)) };
}
