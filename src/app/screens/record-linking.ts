import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import type { ScreenComponent, ScreenLayout } from './screen-layout';
import type { ScreenPlace } from './screen-options';

/** A list from which the user picks records. */
interface RecordPicker extends ScreenComponent {
  getSelectedModels(): TarvoBean[];
  onHeaderSaveClick(): unknown;
}

/** Links the picked records to the parent record, either when the user taps Done or on the first tap. */
export function linkChosenRecords(layout: ScreenLayout, place: ScreenPlace): void {
  // This screen always contains a picker.
  const picker = layout.getMainView() as RecordPicker | undefined;
  if (!picker) return;
  if (layout.getDefinition().multiselect) {
    picker.onHeaderSaveClick = () => {
      linkRecords(picker.getSelectedModels(), place);
      return true;
    };
  } else {
    layout.listenTo(picker, 'selection:change', (records: TarvoBean[]) => linkRecords(records, place));
  }
}

/** Links the records one by one. If one fails, the screen stays open. */
export async function linkRecords(records: TarvoBean[], place: ScreenPlace): Promise<void> {
  const { parentModule = '', parentModelId, link = '' } = place;
  const [first] = records;
  if (!first) return;
  const parent = app.data.createBean(parentModule, { id: parentModelId });
  let failure: unknown;
  app.syncAlertManager.pause('update', parent);
  for (const { id = null } of records) {
    const related = app.data.createRelatedBean(parent, id, link);
    await related.saveAsync(null, { relate: true, fields: ['id'] }).catch((error) => {
      failure = error;
    });
  }
  app.syncAlertManager.resume('update', parent, failure);
  if (failure) return;
  app.controller.layoutManager.invalidateLayouts({
    list: { modules: [first.module] },
    detail: [{ module: parentModule, modelId: parentModelId }],
  });
  app.controller.navigate({ initiator: NavigationInitiator.RELATE });
}
