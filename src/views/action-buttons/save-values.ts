import { pick } from 'lodash-es';
import { getLabelText } from '../../app/utils/label-text';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import type { FieldSet } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { saveQuietly } from '../actions/save-quietly';
import { fail } from './action-failure';

/**
 * Saves changes of a record without showing a form, and updates the screens that show it. The step fails if somebody else
 * has changed the same values since the user has seen them.
 */
export async function saveUnseen(model: TarvoBean, values: Attributes): Promise<void> {
  const seen = pick(model.attributes, ['id', 'date_modified', ...Object.keys(values)]);
  const changed = app.data.createBean(model.module, seen);
  const isSaved = await saveQuietly(changed, values, { hasCustomSuccessAlert: true });
  if (isSaved) announceSave(changed, { isCreate: false });
  else {
    await refresh(model);
    fail(app.lang.get('ERR_OFFLINE_SYNC_CONFLICT'), 'LBL_ACTION_UPDATE_FAILURE');
  }
}

/** Updates the screens that show a saved record. */
export function announceSave(model: TarvoBean, { isCreate }: { isCreate: boolean }): void {
  app.controller.onEditViewSave({ options: { model, isCreate, skipNavigation: true } });
}

/** Throws an error with the names of all invalid fields. */
export async function demandValid(model: TarvoBean, label: string, fields?: FieldSet): Promise<void> {
  const errors = await new Promise<ValidationErrors>((resolve) =>
    model.isValidAsync(fields, (_isValid, found) => resolve(found)),
  );
  const names = Object.keys(errors);
  if (!names.length) return;
  const labels = names.map((name) =>
    getFieldLabel({ name, vname: model.getFieldDefinition(name)?.vname }, model.module),
  );
  fail(app.lang.get('LBL_ACTION_MODEL_VALIDATION_ERROR', undefined, { fields: labels.join(', ') }), label);
}

/** Shows a success message. */
export function tellOfSuccess(id: string | undefined, label: string, names: Attributes = {}): void {
  const { recordUrl } = names;
  app.alert.show(`create-success-${id}`, {
    level: 'success',
    messages: getLabelText(label, names),
    link: recordUrl ? { text: app.lang.get('LBL_VIEW_BUTTON'), href: String(recordUrl) } : undefined,
    autoClose: true,
    autoCloseDelay: recordUrl ? 5000 : undefined,
    forceUpdate: true,
    preventDismissAll: true,
  });
}

/** Updates the screen with the server's version of the record. */
export async function refresh(model: TarvoBean): Promise<void> {
  // The error is reported to the user. The step itself has succeeded.
  await model.fetchAsync({ view: 'detail' }).catch(() => {});
}
