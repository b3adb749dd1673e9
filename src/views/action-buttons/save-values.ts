import { difference, pick } from 'lodash-es';
import { getLabelText } from '../../app/utils/label-text';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import { findConflicts, findNews, isSameVersion } from '../../framework/records/record-versions';
import type { FieldSet } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { saveQuietly } from '../actions/save-quietly';
import { fail } from './action-failure';
import { convertLineItems } from './currencies';

/**
 * Saves changes of a record without showing a form, and updates the screens that show it. The step fails if somebody else
 * has changed the same values since the user has seen them. Another currency needs the complete record.
 *
 * `seen` then includes what this save has changed, so that the button's next step can continue from it.
 */
export async function saveUnseen(
  model: TarvoBean,
  values: Attributes,
  seen: Attributes,
  whole?: TarvoBean,
): Promise<void> {
  const known = pick(seen, ['id', 'date_modified', ...Object.keys(values)]);
  const changed = whole ?? app.data.createBean(model.module, known);
  const options = { hasCustomSuccessAlert: true };
  const canSave = !whole || (await saveLineItems(whole, values, known));
  const before = canSave ? await saveQuietly(changed, values, options) : undefined;
  if (!before) {
    await refresh(model);
    fail(app.lang.get('ERR_OFFLINE_SYNC_CONFLICT'), 'LBL_ACTION_UPDATE_FAILURE');
  }
  noteEffects(seen, before, changed);
  announceSave(changed, { isCreate: false });
}

/** Adds what a save has changed, but not what others had changed before it. */
function noteEffects(seen: Attributes, before: Attributes, saved: TarvoBean): void {
  const { attributes } = saved;
  const effects = findNews(before, attributes, (name) => saved.getFieldDefinition(name)?.type);
  // With the date of a version that the user hasn't seen, the server would accept any change.
  const unseen = isSameVersion(before, seen) ? [] : ['date_modified'];
  Object.assign(seen, pick(attributes, difference(effects, unseen)));
}

/**
 * Saves the line items of a quote in its new currency. The quote follows: if something fails, it still has the former
 * currency, and the next attempt converts the rest. Returns false if somebody else has changed the same values.
 */
async function saveLineItems(quote: TarvoBean, values: Attributes, seen: Attributes): Promise<boolean> {
  const typeOf = (name: string) => quote.getFieldDefinition(name)?.type;
  const own = pick(values, Object.keys(seen));
  if (findConflicts({ own, server: quote.attributes, seen: [seen] }, typeOf).length) return false;
  const lineItems = await convertLineItems(quote, values);
  await lineItems?.save();
  return true;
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

/** Shows a success message, and returns its text. */
export function tellOfSuccess(id: string | undefined, label: string, names: Attributes = {}): string {
  const { recordUrl } = names;
  const messages = getLabelText(label, names);
  app.alert.show(`create-success-${id}`, {
    level: 'success',
    messages,
    link: recordUrl ? { text: app.lang.get('LBL_VIEW_BUTTON'), href: String(recordUrl) } : undefined,
    autoClose: true,
    autoCloseDelay: recordUrl ? 5000 : undefined,
    forceUpdate: true,
    preventDismissAll: true,
  });
  return messages;
}

/** Asks the server for some values of a record. */
export async function readValues({ module, id }: TarvoBean, fields: string[]): Promise<Attributes> {
  const record = app.data.createBean(module, { id });
  await record.fetchAsync({ fields, isServerFirst: true });
  return pick(record.attributes, fields);
}

/** Updates the screen with the server's version of the record. */
export async function refresh(model: TarvoBean): Promise<void> {
  // The error is reported to the user. The step itself has succeeded.
  await model.fetchAsync({ view: 'detail' }).catch(() => {});
}
