import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { NavigationInitiator } from '../navigation/navigation-initiator';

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

/** Opens the next screen after a save. */
export function goOnAfterSave(saved: SavedRecord): void {
  const { model, parentModel, isCreate, isParentRecurrence, skipNavigation } = saved;
  const { controller, navigation } = app;
  const { module, id } = model;
  if (saved.processFlowId && saved.processActionName !== 'Claim') {
    navigation.manager.forbidStep({ modelId: saved.processFlowId });
  }
  const hasAccess = app.acl.hasAccessToModel('view', model);
  // Perhaps only its files or line items were saved, which the data manager doesn't announce.
  const kind = hasAccess && !isCreate ? 'edited' : undefined;
  controller.layoutManager.noteChange({ module, record: model, kind });
  if (!hasAccess) {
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
