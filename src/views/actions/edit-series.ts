import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { openOnTop } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import { tellOfRefusal } from './dynamic-forms';

/** A series that is being edited as a whole. */
export interface OpenedSeries {
  /** The first event, which has the rule. */
  modelId: string;
}

/** Opens the first event of a series, to edit all of its events. */
export async function editSeries(_view: ActionView, { module, id, attributes }: TarvoBean): Promise<void> {
  await openSeries({ modelId: String(attributes.repeat_parent_id || id) }, { module });
}

export async function openSeries(series: OpenedSeries, { module, place }: Opening): Promise<void> {
  if (!app.acl.hasAccess('edit', module)) {
    tellOfRefusal('ERR_EDIT_REFUSED', module);
    return;
  }
  const view = await app.areas.loadViewForUser({ baseType: 'edit', module });
  if (!view) return;
  const { modelId } = series;
  const model = app.data.createBean(module, { id: modelId });
  const context = new Context({ modelId, module, model, isParentRecurrence: true }).prepare();
  const title = app.lang.get('LBL_EDIT_ALL_RECURRENCES');
  const headerConfig = { title, save: true, cancel: true, mainMenu: false };
  openOnTop({ module, series, place }, { view, baseType: 'edit', module, context, headerConfig });
}
