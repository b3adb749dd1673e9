import type { Dayjs } from 'dayjs';

/** An appointment or a task of a single day, in the same format for all servers. */
export interface CalendarActivity {
  id: string;
  name: string;
  description?: string;
  _module: string;
  date_start?: string;
  date_end?: string;
  color?: string;
  /** The activity as the server sent it. */
  originalItem: Record<string, unknown>;
}

/**
 * What the user has changed of an activity. What isn't given stays as it is. Without times, the activity is gone. One that the
 * calendar doesn't have yet is only added if it `isOwn`.
 */
export interface ActivityChange extends Partial<CalendarActivity> {
  id: string;
  _module: string;
  isOwn: boolean;
}

/** Local time, from the first to the last millisecond. */
export interface Period {
  startDate: Dayjs;
  endDate: Dayjs;
}

/** The activities of a period, by module. */
export interface ActivitiesByPeriod extends Period {
  moduleRecords: Record<string, CalendarActivity[]>;
  /** Days without stored data, when there is no connection. The stored days may be outdated. */
  unknownDays?: number[];
}

/** Names of a module's date fields. */
export interface DateFields {
  dateStartField: string;
  dateEndField: string;
}

/** Whether the name or the description contains the text. Older servers search in the same way. */
export function isFoundBy(query: string): (activity: CalendarActivity) => boolean {
  const text = query.toLowerCase();
  return ({ name, description = '' }) => `${name}\n${description}`.toLowerCase().includes(text);
}

export function isSameActivity(one: Pick<CalendarActivity, 'id' | '_module'>) {
  return ({ id, _module }: Pick<CalendarActivity, 'id' | '_module'>) =>
    id === one.id && _module === one._module;
}

/** Returns nothing if the activity isn't for the calendar. */
export function changeActivity(
  former: CalendarActivity | undefined,
  { isOwn, ...changed }: ActivityChange,
): CalendarActivity | undefined {
  return former || isOwn ? { name: '', originalItem: {}, ...former, ...changed } : undefined;
}
