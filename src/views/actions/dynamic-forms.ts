import type { ViewRequest } from '../../app/screens/screen-options';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import { Context, type ContextAttributes } from '../../framework/records/context';
import { fromPlain, toPlain } from '../../framework/records/remembered-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { ComponentAction } from '../../ui/component-actions';
import { openOnTop, reloadBelow } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import type { EditView } from '../edit/edit-view';

interface FormRequest extends Pick<ViewRequest, 'headerConfig' | 'initOptions' | 'data'> {
  /** How it opens again, for a form that returns or is a part of something else. */
  opening?: Opening;
  /** Gets the saved record after the form has closed. Otherwise, the app opens the record. */
  onSaved?: (record: TarvoBean) => unknown;
}

/** The form of a new record as it was opened, as plain data. */
export interface OpenedForm {
  values?: unknown;
  data?: unknown;
  headerConfig?: FormRequest['headerConfig'];
  /** The form only closes after the save, and the user goes on below. */
  isOnlyClosed?: boolean;
}

/** Opens a form for a new record on top of the current screen. It returns by itself after the app has closed both. */
export async function openForm(
  module: string,
  values: ContextAttributes,
  { onSaved, opening, ...options }: FormRequest = {},
): Promise<EditView | undefined> {
  if (!canCreateModule(module)) {
    tellOfRefusal('ERR_CREATE_REFUSED', module);
    return undefined;
  }
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return undefined;
  const { headerConfig, data = {} } = options;
  // The form changes the records that it gets.
  const opened: OpenedForm = {
    values: toPlain(values),
    data: toPlain(data),
    headerConfig,
    isOnlyClosed: onSaved !== undefined,
  };
  const context = new Context({ module, ...values }).prepare();
  const request = { view, baseType: 'edit', module, action: 'create', context, ...options };
  const [screen] = openOnTop(opening ?? { module, ...opened }, request);
  const { getEditForm } = await app.areas.load('forms');
  const form = getEditForm(screen);
  if (form && onSaved) closeAfterSave(form, onSaved);
  return form;
}

/**
 * Opens a form again after the app has closed it. The records and views of that time are gone, so what was to follow the save is
 * forgotten.
 */
export async function continueForm(opening: Opening): Promise<void> {
  const { module, values, data, headerConfig, isOnlyClosed } = opening;
  await openForm(module, membersOf(fromPlain(values)), {
    headerConfig,
    data: membersOf(fromPlain(data)),
    onSaved: isOnlyClosed ? reloadBelow : undefined,
    opening,
  });
}

/** The user's rights can have changed while they were offered the form, or before it returns after a sync. */
export function tellOfRefusal(label: string, name: string): void {
  const module = app.lang.getModuleName(name, { plural: true });
  const messages = app.lang.get(label, undefined, { module });
  app.alert.show('form_refused', { level: 'warning', messages, autoClose: true });
}

/** Closes a form on top of another screen after saving, and passes its record to the callback. */
function closeAfterSave(form: EditView, take: (record: TarvoBean) => void): void {
  form.skipNavigationAfterSave = true;
  form.on('component:action', ({ name }: ComponentAction) => {
    const { model } = form;
    if (name !== 'edit:view:save' || !model) return;
    const record = model.clone();
    // Let the form finish its own work after the save first.
    setTimeout(() => {
      app.controller.disposeDynamic();
      take(record);
    });
  });
}
