import { getRelationshipTitle } from '../../framework/records/record-names';
import { hasStatus } from '../utils/modules';
import type { LayoutManager } from './layout-manager';
import type { ScreenComponent, ScreenLayout } from './screen-layout';
import type { CallData, ScreenOptions } from './screen-options';

/** The create screen of calls. */
interface CallEditView extends ScreenComponent {
  setCallData(values: Record<string, string | undefined>): void;
}

/** Opens a create screen with the phone's data about a call. */
export function loadCallScreen(
  layoutManager: LayoutManager,
  screen: ScreenOptions,
  callData: CallData,
): ScreenLayout[] {
  const layouts = layoutManager._loadScreen(screen);
  // This address always opens the create screen for calls.
  const view = layoutManager.getRecordLayout()?.getComponent('edit') as CallEditView | undefined;
  view?.setCallData({
    name: getRelationshipTitle('Calls', screen.parentModelName),
    direction: callData.direction,
    date_start: callData.startDate,
    // The phone doesn't know the company's own statuses, so the user chooses one.
    status: hasStatus('Calls', callData.status ?? '') ? callData.status : '',
    ...getDuration(callData),
  });
  return layouts;
}

/** The phone may report 60 minutes. */
export function getDuration({ durationHours, durationMinutes }: Partial<CallData>) {
  const hours = Number(durationHours ?? 0);
  const minutes = Number(durationMinutes ?? 0);
  const isFullHour = minutes === 60;
  return {
    duration_hours: String(isFullHour ? hours + 1 : hours),
    duration_minutes: String(isFullHour ? 0 : minutes),
  };
}
