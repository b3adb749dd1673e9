import dayjs from 'dayjs';
import { groupBy } from 'lodash-es';
import { CALENDAR_KEY } from '../../../app/dashboards/dashboards-manager';
import { logError } from '../../../app/logger';
import type { AsyncBucket } from '../../../app/stores/bucket';
import { calendar } from '../../../app/utils/calendar';
import { app } from '../../../framework/app';
import type { ActivitiesByPeriod, CalendarActivity, Period } from './calendar-activity';

/** Maximum number of stored days: about three months. */
const MOST_DAYS = 100;

const DAY = 24 * 60 * 60 * 1000;

type Days = [day: number, activities: CalendarActivity[]][];

/** Stores the most recently loaded days for offline use. In offline mode, they survive a restart of the app. */
export class KeptDays {
  /** Keyed by the first millisecond of each day. The most recently loaded days come last. */
  #days?: Promise<Map<number, CalendarActivity[]>>;

  async keep({ startDate, endDate, moduleRecords }: ActivitiesByPeriod): Promise<void> {
    this.#days ??= this.#restore();
    const opened = this.#days;
    const days = await opened;
    // The user has signed out meanwhile.
    if (opened !== this.#days) return;
    const activities = Object.values(moduleRecords).flat().map(toSpan);
    for (const day of listDays({ startDate, endDate })) {
      const next = calendar.addDays(day, 1).valueOf();
      const ofDay = activities.filter(({ start, end }) => start < next && end >= day);
      for (const stored of days.keys()) if (isReplaced(stored, day)) days.delete(stored);
      days.set(
        day,
        ofDay.map(({ activity }) => activity),
      );
    }
    for (const day of [...days.keys()].slice(0, -MOST_DAYS)) days.delete(day);
    await this.#store?.set(CALENDAR_KEY, [...days]);
  }

  /** Applies a change by the user, until the days are loaded again. An activity without times is removed. */
  async change(changed: Omit<CalendarActivity, 'originalItem'>, isOwn: boolean): Promise<void> {
    this.#days ??= this.#restore();
    const opened = this.#days;
    const days = await opened;
    if (opened !== this.#days) return;
    const isSame = ({ id, _module }: CalendarActivity) => id === changed.id && _module === changed._module;
    const former = [...days.values()].flat().find(isSame);
    if (!former && !isOwn) return;
    const { activity, start, end } = toSpan({ originalItem: {}, ...former, ...changed });
    for (const [day, activities] of days) {
      const isOfDay = start < calendar.addDays(day, 1).valueOf() && end >= day;
      days.set(day, [...activities.filter((each) => !isSame(each)), ...(isOfDay ? [activity] : [])]);
    }
    await this.#store?.set(CALENDAR_KEY, [...days]);
  }

  /** Returns the stored activities of a period, and the days without stored data. */
  async recall(period: Period, query: string): Promise<ActivitiesByPeriod> {
    this.#days ??= this.#restore();
    const days = await this.#days;
    const wanted = listDays(period).map((day) => ({ day, activities: findDay(days, day) }));
    const text = query.toLowerCase();
    const found = wanted
      .flatMap(({ activities = [] }) => activities)
      .filter(({ name, description = '' }) => `${name}\n${description}`.toLowerCase().includes(text));
    // An activity of several days is stored with each of them.
    const activities = new Map(found.map((activity) => [`${activity._module} ${activity.id}`, activity]));
    return {
      ...period,
      moduleRecords: groupBy([...activities.values()], '_module'),
      unknownDays: wanted.filter(({ activities }) => !activities).map(({ day }) => day),
    };
  }

  /** Another user may sign in next. The stored copy is deleted with the user's other data. */
  forget(): void {
    this.#days = undefined;
  }

  get #store(): AsyncBucket | undefined {
    return app.offlineEnabled ? app.tarvo.dashboards.cacheDashletStore : undefined;
  }

  async #restore(): Promise<Map<number, CalendarActivity[]>> {
    const stored = await this.#store?.get(CALENDAR_KEY).catch(logError);
    // The value was written by `keep`.
    return new Map(Array.isArray(stored) ? (stored as Days) : []);
  }
}

function listDays({ startDate, endDate }: Period): number[] {
  const days: number[] = [];
  for (let day = startDate.startOf('day'); !day.isAfter(endDate); day = calendar.addDays(day, 1)) {
    days.push(day.valueOf());
  }
  return days;
}

/** After a change of the phone's time zone, a day consists of parts of two stored days. */
function findDay(days: Map<number, CalendarActivity[]>, day: number): CalendarActivity[] | undefined {
  const parts = [...days].filter(([stored]) => Math.abs(stored - day) < DAY);
  return days.get(day) ?? (parts.length > 1 ? parts.flatMap(([, activities]) => activities) : undefined);
}

/** Whether a newly loaded day replaces a stored one: the same, or one that overlaps because of another time zone. */
function isReplaced(stored: number, day: number): boolean {
  if (Math.abs(stored - day) >= DAY) return false;
  return stored === day || dayjs(stored).startOf('day').valueOf() !== stored;
}

function toSpan(activity: CalendarActivity) {
  const start = calendar.getActivityStart(activity)?.valueOf() ?? Number.NaN;
  const end = activity.date_end ? dayjs(activity.date_end).valueOf() : start;
  return { activity, start, end: Math.max(start, end || start) };
}
