import { calendar } from '../../../app/utils/calendar';
import { formatDate } from '../../../framework/format/date-formats';

/** An activity of one day, as the calendar has it. */
export interface AgendaActivity {
  id: string;
  name: string;
  description?: string;
  _module: string;
  date_start?: string;
  date_end?: string;
  date_due?: string;
  color?: string;
  originalItem: { assignedUserId?: string; invitees?: { id?: string }[] };
}

const MINUTE = 60_000;
/** A task is shown this long before it is due. */
const TASK_LENGTH = 15 * MINUTE;

/** The activities of a day with their times. The last one of each hour has a line below it. */
export function prepareActivities(activities: AgendaActivity[], timeFormat: string) {
  const starts = activities.map(getStart);
  return activities.map((activity, index) => {
    const start = starts[index];
    const next = starts[index + 1];
    const end = activity.date_end ? new Date(activity.date_end) : start;
    const minutes = Math.round(((end?.getTime() ?? 0) - (start?.getTime() ?? 0)) / MINUTE);
    const durationHours = Math.trunc(minutes / 60);
    const durationMinutes = minutes % 60;
    const startLabel = formatDate(start, timeFormat);
    return {
      id: activity.id,
      name: activity.name,
      description: activity.description,
      module: activity._module,
      color: activity.color,
      participants: calendar.prepareParticipants(activity.originalItem),
      startLabel,
      durationHours,
      durationMinutes,
      isFullTimeLabel: Boolean(startLabel && minutes),
      isFullDuration: Boolean(durationHours && durationMinutes),
      isOutlined: next !== undefined && next.getHours() !== start?.getHours(),
    };
  });
}

function getStart({ _module, date_start, date_due }: AgendaActivity): Date | undefined {
  if (date_start) return new Date(date_start);
  return _module === 'Tasks' && date_due ? new Date(Date.parse(date_due) - TASK_LENGTH) : undefined;
}
