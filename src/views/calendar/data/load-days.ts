import type { ConfigType } from 'dayjs';
import { calendar } from '../../../app/utils/calendar';
import { app } from '../../../framework/app';
import type { Endpoint } from '../../../framework/records/sync-options';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { ActivitiesByPeriod, CalendarActivity } from './calendar-activity';
import type { PeriodRequest } from './date-range';
import { toEndpoint } from './to-endpoint';

/** The first day that can be shown: one millisecond after the start of Unix time. */
export const MIN_DATE: ConfigType = 1;

const DATE_FORMAT = 'dddd, MMMM DD';

interface DaysRequest extends PeriodRequest {
  query?: string;
  /** Called with the loaded activities before the collection gets them. */
  onLoad?: (activities: ActivitiesByPeriod) => void;
}

/** Loads days with their activities into a collection. Cancels the calendar's earlier requests. */
export function loadDays({ query, onLoad, ...request }: DaysRequest): Endpoint {
  return toEndpoint(async () => {
    app.calendarDataProvider?.abortActiveRequests();
    const loaded = await app.calendarDataProvider?.loadActivities(request, query);
    if (!loaded) return { records: [], next_offset: -1 };
    onLoad?.(loaded);
    const { startDate, endDate, moduleRecords, unknownDays = [] } = loaded;
    const days = calendar.convertToListRecords(startDate, endDate, moduleRecords, DATE_FORMAT, MIN_DATE);
    const records = days.records.map((day) => ({ ...day, isUnknown: unknownDays.includes(day.id) }));
    return { ...days, records };
  });
}

/** The activities of a loaded day. */
export function getActivities(day?: TarvoBean): CalendarActivity[] {
  return (day?.get('activities') ?? []) as CalendarActivity[];
}
