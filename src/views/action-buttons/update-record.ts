import { mapKeys, pick, pickBy } from 'lodash-es';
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
import { demandAccess, demandKnown, fail } from './action-failure';
import { changesCurrency, loadWhole } from './currencies';
import { readEntries, resolveEntries } from './field-values';
import { isTrue } from './formulas';
import { demandValid, refresh, saveUnseen, tellOfSuccess } from './save-values';
import { StepNotes } from './step-notes';

const FAILURE = 'LBL_ACTION_UPDATE_FAILURE';

export function canUpdate({ fieldsToBeUpdated }: ButtonAction['properties'], model: TarvoBean): boolean {
  const entries = readEntries(model, fieldsToBeUpdated);
  const isAllowed = entries.every(({ field }) => app.acl.hasAccessToModel('edit', model, field.name));
  return model.hasEditAccess() && isAllowed;
}

/**
 * The values of saves without an answer, by their record and the settings of the step. The server may have them. If they
 * were calculated again, a text that is added to another one would be there twice.
 */
const unanswered = new StepNotes(() => new Map<string, Attributes>());

/** Changes fields of a record. Saves them at once, or opens the record's form so that the user can check them first. */
export const updateRecord: ActionHandler = async (properties, { model, view, seen }) => {
  const { fieldsToBeUpdated, autoSave } = properties;
  const { id, module } = model;
  demandAccess(canUpdate({ fieldsToBeUpdated }, model));
  const entries = readEntries(model, fieldsToBeUpdated);
  if (!entries.length) fail(app.lang.get('ERR_MOBILE_BUTTON_OUTDATED'), FAILURE);
  const isOnShow = app.controller.layoutManager.watchShown();
  const isSaved = isTrue(autoSave);
  const sent = unanswered.of(model);
  const step = JSON.stringify(properties);
  if (isSaved && (await hasArrived(model, sent.get(step), seen))) {
    sent.delete(step);
    tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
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
    if (isInForm) getEditForm(view)?.unsaved?.enterGiven(values, seen);
    else if (isOnShow()) app.controller.navigate({ url, data: { updateFields: values, seen } });
    return;
  }
  const fields = Object.keys(values);
  const changed = app.data.createBean(module, { id, ...values });
  await demandValid(changed, FAILURE, fields);
  try {
    await saveUnseen(model, values, seen, isConverted ? source : undefined);
    sent.delete(step);
  } catch (error) {
    if (error instanceof HttpError && isUnclear(error)) sent.set(step, values);
    throw error;
  }
  tellOfSuccess(id, 'LBL_ACTION_UPDATE_SUCCESS');
  await refresh(model);
};

/** Whether the server has the values of an earlier attempt. Then the user has seen them, too: they are their own. */
async function hasArrived(
  model: TarvoBean,
  sent: Attributes | undefined,
  seen: Attributes,
): Promise<boolean> {
  if (!sent) return false;
  const fields = Object.keys(sent);
  const record = app.data.createBean(model.module, { id: model.id });
  await record.fetchAsync({ fields, isServerFirst: true });
  const server = pick(record.attributes, fields);
  if (findNews(sent, server, (name) => model.getFieldDefinition(name)?.type).length) return false;
  Object.assign(seen, server);
  return true;
}

/** A change of a deal's stage or date also goes to the open line items, even if its form doesn't have the field. */
function withLineItems(model: TarvoBean, values: Attributes): Attributes {
  if (!app.supportedFeatures.cascadeFieldEnabled || model.isNew()) return values;
  const copies = mapKeys(values, (_value, name) => `${name}_cascade`);
  return { ...values, ...pickBy(copies, (_value, name) => model.getFieldDefinition(name)) };
}
