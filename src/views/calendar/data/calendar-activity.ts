import type { Dayjs } from 'dayjs';
import type { AgendaActivity } from '../../list/item-data/agenda-activities';

/** An appointment or a task in the same format for all servers. */
export type CalendarActivity = AgendaActivity;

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
