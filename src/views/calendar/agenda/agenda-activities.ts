import { calendar } from '../../../app/utils/calendar';
import { listOf } from '../../../framework/utils/members';
import { getPersonBadge, type RecordBadge } from '../../list/item-data/record-badge';
import type { CalendarActivity } from '../data/calendar-activity';

export interface Participant {
  name: string;
  badge: RecordBadge;
}

const SHOWN_PARTICIPANTS = 3;

/** The names of the first participants, starting with the owner of the activity. */
export function describeParticipants({ originalItem }: CalendarActivity): Participant[] {
  const { assignedUserId, invitees } = originalItem;
  const people = listOf(invitees).map((person) => ({
    id: String(person.id),
    name: String(person.name ?? ''),
  }));
  return calendar
    .prepareParticipants({ assignedUserId: String(assignedUserId), invitees: people })
    .slice(0, SHOWN_PARTICIPANTS)
    .map(({ id, name }) => ({ name, badge: getPersonBadge(id, name) }));
}

/** The activities of a day with their times in the user's format. The last one in each hour has a line below it. */
export function prepareActivities(activities: CalendarActivity[], timeFormat: string) {
  const starts = activities.map(calendar.getActivityStart);
  return activities.map((activity, index) => {
    const start = starts[index];
    const next = starts[index + 1];
    // Some records end before they start, or have no times.
    const length = calendar.getActivityEnd(activity)?.diff(start, 'minute', true) ?? 0;
    const minutes = start ? Math.max(0, Math.round(length)) : 0;
    const durationHours = Math.trunc(minutes / 60);
    const durationMinutes = minutes % 60;
    const startLabel = start?.format(timeFormat) ?? '';
    return {
      id: activity.id,
      name: activity.name,
      description: activity.description,
      module: activity._module,
      color: activity.color,
      participants: describeParticipants(activity),
      startLabel,
      durationHours,
      durationMinutes,
      isFullTimeLabel: Boolean(startLabel && minutes),
      // For templates of extensions
      isFullDuration: Boolean(durationHours && durationMinutes),
      isOutlined: next !== undefined && next.hour() !== start?.hour(),
    };
  });
}
