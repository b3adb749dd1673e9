import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import type { FieldSet, SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { escapeHtml } from '../../framework/utils';
import { fail } from './action-failure';

/** Saves a record of which the user sees no form. The screens that show it follow. */
export async function saveUnseen(
  model: TarvoBean,
  options: SaveOptions<TarvoBean> & { isCreate?: boolean } = {},
): Promise<void> {
  const { isCreate = false, ...settings } = options;
  await model.saveAsync(null, { hasCustomSuccessAlert: true, ...settings });
  app.controller.onEditViewSave({ options: { model, isCreate, skipNavigation: true } });
}

/** Fails with the names of the fields whose values are not valid. */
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

/** Says that it is done. Some servers write the texts for it with markup, of which only the words count here. */
export function tellOfSuccess(id: string | undefined, label: string, names: Attributes = {}): void {
  const { recordUrl } = names;
  const escaped = mapValues(names, escapeHtml);
  const { body } = new DOMParser().parseFromString(app.lang.get(label, undefined, escaped), 'text/html');
  app.alert.show(`create-success-${id}`, {
    level: 'success',
    messages: body.textContent ?? '',
    link: recordUrl ? { text: app.lang.get('LBL_VIEW_BUTTON'), href: String(recordUrl) } : undefined,
    autoClose: true,
    autoCloseDelay: recordUrl ? 5000 : undefined,
    forceUpdate: true,
    preventDismissAll: true,
  });
}

/** Has the screen show what the server has made of the record. */
export async function refresh(model: TarvoBean): Promise<void> {
  // The user hears of a failure; what was to be done is done.
  await model.fetchAsync({ view: 'detail' }).catch(() => {});
}
