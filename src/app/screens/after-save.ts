import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import type { ChangedItem, Invalidation } from './layout-invalidation';

/** A record that an edit screen has saved, and the details that decide where the app goes next. */
export interface SavedRecord {
  model: TarvoBean;
  /** The record from which it was created. */
  parentModel?: { id: string; module: string };
  isCreate?: boolean;
  /** The user changed the whole series of a recurring meeting or call. */
  isParentRecurrence?: boolean;
  skipNavigation?: boolean;
  /** The process whose task is completed by the save. */
  processFlowId?: string;
  processActionName?: string;
}

/** Updates the cached screens after a save and opens the next screen. */
export function goOnAfterSave(saved: SavedRecord): void {
  const { model, parentModel, isCreate, isParentRecurrence, skipNavigation } = saved;
  const { controller, navigation } = app;
  const { module, id } = model;
  controller.layoutManager.invalidateLayouts(getChangesOfSave(saved));
  controller.layoutManager.invalidateLayouts({ detail: { items: getParents(saved), relatedTo: model } });
  if (saved.processFlowId && saved.processActionName !== 'Claim') {
    navigation.manager.forbidStep({ modelId: saved.processFlowId });
  }
  if (!app.acl.hasAccessToModel('view', model)) {
    controller.layoutManager.invalidateLayouts({ detail: [{ module, modelId: id }] });
    controller.navigateToDefaultView();
  } else if (!skipNavigation) {
    const isApart = isCreate && !model.link;
    const parent = { parentModule: parentModel?.module, parentModelId: parentModel?.id };
    controller.navigate({
      initiator: NavigationInitiator.SAVE,
      contextOptions: { module, modelId: id, ...parent, isCreate, isApart, isParentRecurrence },
    });
  }
}

/** Returns which screens show the saved record. */
export function getChangesOfSave({
  model: { module, id = '' },
  isCreate,
  isParentRecurrence,
  processFlowId,
}: SavedRecord): Invalidation {
  const dashboard = { loadParams: { partialLoad: true, modules: [module] } };
  if (processFlowId) {
    return { dashboard, list: { modules: [module] }, detail: { modelIds: [id], isObsolete: true } };
  }
  if (isCreate) return { list: { modules: [module, 'Recents', 'Search'] } };
  if (isParentRecurrence) {
    // A changed series has different events than before.
    return {
      dashboard,
      list: { modules: ['Search', module], isObsolete: true },
      detail: { modules: [module] },
    };
  }
  return {
    dashboard,
    // The record may belong to another one than before.
    list: { modules: ['Search'], linkedModule: module },
    detail: { items: [{ module, modelId: id }], loadParams: { partialLoad: true } },
  };
}

/** Returns the parent records, whose screens also show the saved one. */
function getParents({ model, parentModel }: SavedRecord): ChangedItem[] {
  return compact([model.link?.bean, parentModel]).map(({ module, id }) => ({ module, modelId: id }));
}
