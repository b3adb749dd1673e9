import { difference } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { takeDeletedLinks } from '../errors/deleted-links';
import { tellOfRefusedLink } from '../errors/lost-record-alert';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import { askAboutUnseenRecords } from '../utils/unseen-selection';
import type { ScreenComponent, ScreenLayout } from './screen-layout';
import type { ScreenPlace } from './screen-options';

/** A list from which the user picks records. */
interface RecordPicker extends ScreenComponent {
  getSelectedModels(): TarvoBean[];
  /** Those that the list doesn't show. */
  getUnseenModels(): TarvoBean[];
  deselect(records: TarvoBean[]): void;
  /** Keeps the screen open, like a form that is being saved. */
  setBusy(isBusy: boolean): void;
  onHeaderSaveClick(): unknown;
}

/** Links the picked records to the parent record, either when the user taps Done or on the first tap. */
export function linkChosenRecords(layout: ScreenLayout, place: ScreenPlace): void {
  // This screen always contains a picker.
  const picker = layout.getMainView() as RecordPicker | undefined;
  if (!picker) return;
  if (layout.getDefinition().multiselect) {
    picker.onHeaderSaveClick = () => {
      linkSelected(picker, place);
      return true;
    };
  } else {
    // If the screen stays open, another tap on the same record tries again.
    layout.listenTo(picker, 'selection:change', (records: TarvoBean[]) =>
      linkRecords(records, place, picker).then(() => picker.deselect(records)),
    );
  }
}

async function linkSelected(picker: RecordPicker, place: ScreenPlace): Promise<void> {
  const isDecided = await askAboutUnseenRecords(picker.getUnseenModels(), (records) =>
    picker.deselect(records),
  );
  if (!isDecided) return;
  // If the screen stays open, the others can still be linked.
  picker.deselect(await linkRecords(picker.getSelectedModels(), place, picker));
}

/**
 * Links the records one by one. If one fails, the screen stays open, except when nothing is left to do: the others were
 * deleted, or the user may not link them. Returns those for which nothing is left to do.
 */
export async function linkRecords(
  records: TarvoBean[],
  place: ScreenPlace,
  picker?: Pick<RecordPicker, 'setBusy'>,
): Promise<TarvoBean[]> {
  const { parentModule = '', parentModelId, link = '' } = place;
  if (!records.length) return [];
  const parent = app.data.createBean(parentModule, { id: parentModelId });
  const { layoutManager } = app.controller;
  const isOnShow = layoutManager.watchShown();
  const failures = new Map<TarvoBean, unknown>();
  app.syncAlertManager.pause('update', parent);
  picker?.setBusy(true);
  for (const record of records) {
    // The user is waiting, and the others would take as long.
    const timeout = [...failures.values()].find(isTimeout);
    if (timeout) {
      failures.set(record, timeout);
      continue;
    }
    const related = app.data.createRelatedBean(parent, record.id ?? null, link);
    await related.saveAsync(null, { relate: true, fields: ['id'] }).catch((error) => {
      failures.set(record, error);
    });
  }
  const failed = [...failures.keys()];
  const deleted = await takeDeletedLinks(failed.filter((record) => !isTimeout(failures.get(record))));
  picker?.setBusy(false);
  const linked = difference(records, failed);
  const isAnyLinked = linked.length > 0;
  const refused = failed.filter((record) => isForbidden(failures.get(record)));
  if (refused.length) app.alert.dismiss('not_found_error');
  for (const record of refused) tellOfRefusedLink(record);
  const isDone = deleted.length + refused.length === failed.length && isAnyLinked;
  app.syncAlertManager.resume('update', parent, isDone ? undefined : [...failures.values()].at(-1));
  // The screens of linked records may show their new parent.
  for (const { module, id } of linked) layoutManager.noteChange({ module, record: { id } });
  if (isDone && isOnShow()) app.controller.navigate({ initiator: NavigationInitiator.RELATE });
  return [...linked, ...deleted, ...refused];
}

const isTimeout = (error: unknown) => error instanceof HttpError && error.textStatus === 'timeout';

const isForbidden = (error: unknown) => error instanceof HttpError && error.isForbidden;
