import { omit, union } from 'lodash-es';
import { getHeaderConfig } from '../../app/screens/header-configs';
import type { ViewRequest } from '../../app/screens/screen-options';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context, type ContextAttributes } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ComponentAction } from '../../ui/component-actions';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { TarvoView } from '../../ui/tarvo-view';
import type { EditView } from '../edit/edit-view';
import { canCopyAmounts } from './copy-amounts';

/** Opens a form for a new record on top of the current screen. */
export async function openForm(
  module: string,
  values: ContextAttributes,
  options: Pick<ViewRequest, 'headerConfig' | 'initOptions' | 'data'> = {},
): Promise<EditView | undefined> {
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return undefined;
  const [form] = app.controller.loadScreen({
    view,
    baseType: 'edit',
    module,
    action: 'create',
    isDynamic: true,
    context: new Context({ module, ...values }).prepare(),
    ...options,
  });
  const { getEditForm } = await app.areas.load('forms');
  return getEditForm(form);
}

/** Closes a form on top of another screen after saving, and passes its record to the callback. */
export function closeAfterSave(form: EditView, take: (record: TarvoBean) => void): void {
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

/** Opens a form with a copy of the server's current version of the record. */
export function duplicateRecord(_view: ActionView, record: TarvoBean): void {
  const { module } = record;
  const isOnShow = app.controller.layoutManager.watchShown();
  const { link, parentModule } = app.controller.getScreenContext();
  const headerConfig = getHeaderConfig({ baseType: 'edit', create: true, link, parentModule, module });
  // Load into a separate record: a reload of the screen's own record would cancel this request.
  const collections = Object.keys(record.getCollectionFields(record.attributes));
  const source = app.data.createBean(module, omit(record.attributes, collections));
  source.link = record.link;
  source.setOption({ ...record.getOption() }).fetch({
    view: 'edit',
    fields: union(record.getOption()?.fields, getCopiedFields(module)),
    params: isOnline() && app.offlineEnabled ? { skipOfflineRead: true } : undefined,
    success() {
      if (!isOnShow()) return;
      if (canCopyAmounts(source)) {
        openForm(module, { duplicate: true, sourceModel: source }, { headerConfig });
        return;
      }
      // The user has opened the menu before the record was loaded.
      const messages = app.lang.get('ERR_NO_VIEW_ACCESS_ACTION');
      app.alert.show('copy_refused', { level: 'warning', messages, autoClose: true });
    },
  });
}

/** Copies keep what the original's form doesn't load, such as guests, and who can see the record. */
export function getCopiedFields(module: string): string[] {
  const entered = Object.keys(app.metadata.getViewFields({ module, view: 'edit' }));
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  return union(entered, ['assigned_user_name', 'tag', 'team_name']).filter((name) => name in fields);
}

/** Opens the first event of a series, to edit all of its events. */
export async function editSeries(_view: ActionView, { module, id, attributes }: TarvoBean): Promise<void> {
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return;
  const modelId = String(attributes.repeat_parent_id || id);
  const model = app.data.createBean(module, { id: modelId });
  app.controller.loadScreen({
    view,
    baseType: 'edit',
    module,
    isDynamic: true,
    context: new Context({ modelId, module, model, isParentRecurrence: true }).prepare(),
    headerConfig: {
      title: app.lang.get('LBL_EDIT_ALL_RECURRENCES'),
      save: true,
      cancel: true,
      mainMenu: false,
    },
  });
}

/** Lets the user create the record to select in a picker. */
export async function createForPicker(
  picker: ActionView & TarvoView,
  { module }: BeanCollection,
): Promise<void> {
  const form = await openForm(module, { create: true });
  if (form) closeAfterSave(form, (record) => picker.trigger('selection:change', [record]));
}
