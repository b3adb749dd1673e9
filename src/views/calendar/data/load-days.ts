import type { ConfigType } from 'dayjs';
import { calendar } from '../../../app/utils/calendar';
import type { HttpError } from '../../../framework/api/http-error';
import type { RequestHandle } from '../../../framework/api/record-requests';
import { app } from '../../../framework/app';
import type { Endpoint } from '../../../framework/records/sync-options';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { ActivitiesByPeriod, CalendarActivity } from './calendar-activity';
import type { PeriodRequest } from './date-range';

/** The first day that can be shown: one millisecond after the beginning of the computer's time. */
export const MIN_DATE: ConfigType = 1;

const DATE_FORMAT = 'dddd, MMMM DD';

interface DaysRequest extends PeriodRequest {
  query?: string;
  onLoad?: (activities: ActivitiesByPeriod) => void;
}

/** Has a collection load days, each with its activities. What the calendar was loading before is given up. */
export function loadDays({ query, onLoad, ...request }: DaysRequest): Endpoint {
  return (_method, _collection, _options, callbacks) => {
    const provider = app.calendarDataProvider;
    if (!provider) return undefined;
    provider.abortActiveRequests();
    const handle: RequestHandle & { aborted: boolean } = {
      uid: 0,
      aborted: false,
      abort() {
        handle.aborted = true;
        provider.abortActiveRequests();
      },
    };
    const answer = (loaded: ActivitiesByPeriod) => {
      const { startDate, endDate, moduleRecords } = loaded;
      if (!handle.aborted) onLoad?.(loaded);
      callbacks.success(
        calendar.convertToListRecords(startDate, endDate, moduleRecords, DATE_FORMAT, MIN_DATE),
        handle,
      );
    };
    provider
      .loadActivities(request, query)
      .then(answer, (error: HttpError) => callbacks.error(error))
      .finally(() => callbacks.complete(handle));
    return handle;
  };
}

/** The activities of a loaded day. */
export function getActivities(day?: TarvoBean): CalendarActivity[] {
  return (day?.get('activities') ?? []) as CalendarActivity[];
}
