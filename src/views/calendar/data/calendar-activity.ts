import type { Dayjs } from 'dayjs';
import type { AgendaActivity } from '../../list/item-data/agenda-activities';

/** An appointment or a task, whatever server it comes from. */
export type CalendarActivity = AgendaActivity;

/** Local time, from the first to the last millisecond. */
export interface Period {
  startDate: Dayjs;
  endDate: Dayjs;
}

/** What takes place in a period, by module. */
export interface ActivitiesByPeriod extends Period {
  moduleRecords: Record<string, CalendarActivity[]>;
  /** Without a connection: the days of which nothing is known. The others may have changed since they were read. */
  unknownDays?: number[];
}

/** Names of a module's fields. */
export interface DateFields {
  dateStartField: string;
  dateEndField: string;
}
