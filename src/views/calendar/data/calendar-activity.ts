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
