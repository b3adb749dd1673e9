import dayjs from 'dayjs';
import { groupBy } from 'lodash-es';
import { CALENDAR_KEY } from '../../../app/dashboards/dashboards-manager';
import { logError } from '../../../app/logger';
import type { AsyncBucket } from '../../../app/stores/bucket';
import { calendar } from '../../../app/utils/calendar';
import { untilIdle } from '../../../app/utils/page';
import { app } from '../../../framework/app';
import {
  type ActivitiesByPeriod,
  type ActivityChange,
  type CalendarActivity,
  changeActivity,
  isFoundBy,
  isSameActivity,
  type Period,
} from './calendar-activity';

/** Maximum number of stored days: about three months. */
const MOST_DAYS = 100;

const DAY = 24 * 60 * 60 * 1000;

type Days = Map<number, CalendarActivity[]>;

/** Stores the most recently loaded days for offline use. In offline mode, they survive a restart of the app. */
export class KeptDays {
  /** Keyed by the first millisecond of each day. The most recently loaded days come last. */
  #days?: Promise<Days>;
  /** Loaded days that still have to be added, in the order of their arrival. */
  #arrived: ActivitiesByPeriod[] = [];

  async keep(loaded: ActivitiesByPeriod): Promise<void> {
    const arrived = this.#arrived;
    arrived.push(loaded);
    // The user wants to see the days first.
    await untilIdle();
    if (arrived === this.#arrived) await this.#save(await this.#open());
  }

  /** Applies a change by the user that the server has, until the days are loaded again. */
  async change(change: ActivityChange): Promise<void> {
    const days = await this.#open();
    const changed = changeActivity(await this.find(change), change);
    if (!days || !changed) return;
    const isSame = isSameActivity(change);
    const { activity, start, end } = toSpan(changed);
    for (const [day, activities] of days) {
      const isOfDay = start < calendar.addDays(day, 1).valueOf() && end >= day;
      days.set(day, [...activities.filter((each) => !isSame(each)), ...(isOfDay ? [activity] : [])]);
    }
    await this.#save(days);
  }

  async find(activity: Pick<CalendarActivity, 'id' | '_module'>): Promise<CalendarActivity | undefined> {
    const days = await this.#open();
    return [...(days?.values() ?? [])].flat().find(isSameActivity(activity));
  }

  /** Forgets all days, because any of them may have changed. */
  async clear(): Promise<void> {
    const days = await this.#open();
    days?.clear();
    await this.#save(days);
  }

  /** Returns the stored activities of a period, and the days without stored data. */
  async recall(period: Period, query: string): Promise<ActivitiesByPeriod> {
    const days = (await this.#open()) ?? new Map();
    const wanted = listDays(period).map((day) => ({ day, activities: findDay(days, day) }));
    const found = wanted.flatMap(({ activities = [] }) => activities).filter(isFoundBy(query));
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
    this.#arrived = [];
  }

  /** Returns the days, or nothing if the user has signed out meanwhile. */
  async #open(): Promise<Days | undefined> {
    this.#days ??= this.#restore();
    const opened = this.#days;
    const days = await opened;
    if (opened !== this.#days) return undefined;
    for (const loaded of this.#arrived.splice(0)) addDays(days, loaded);
    return days;
  }

  async #save(days?: Days): Promise<void> {
    if (days) await this.#store?.set(CALENDAR_KEY, [...days]);
  }

  get #store(): AsyncBucket | undefined {
    return app.offlineEnabled ? app.tarvo.dashboards.cacheDashletStore : undefined;
  }

  async #restore(): Promise<Days> {
    const stored = await this.#store?.get(CALENDAR_KEY).catch(logError);
    // The value was written by `keep`.
    return new Map(Array.isArray(stored) ? (stored as [number, CalendarActivity[]][]) : []);
  }
}

function addDays(days: Days, { startDate, endDate, moduleRecords }: ActivitiesByPeriod): void {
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
}

function listDays({ startDate, endDate }: Period): number[] {
  const days: number[] = [];
  for (let day = startDate.startOf('day'); !day.isAfter(endDate); day = calendar.addDays(day, 1)) {
    days.push(day.valueOf());
  }
  return days;
}

/** After a change of the phone's time zone, a day consists of parts of two stored days. */
function findDay(days: Days, day: number): CalendarActivity[] | undefined {
  const parts = [...days].filter(([stored]) => Math.abs(stored - day) < DAY);
  return days.get(day) ?? (parts.length > 1 ? parts.flatMap(([, activities]) => activities) : undefined);
}

/** Whether a newly loaded day replaces a stored one: the same, or one that overlaps because of another time zone. */
function isReplaced(stored: number, day: number): boolean {
  if (Math.abs(stored - day) >= DAY) return false;
  return stored === day || dayjs(stored).startOf('day').valueOf() !== stored;
}

/** Whether an activity takes place in a period. */
export function isWithin({ startDate, endDate }: Period, activity: CalendarActivity): boolean {
  const { start, end } = toSpan(activity);
  return start <= endDate.valueOf() && end >= startDate.valueOf();
}

function toSpan(activity: CalendarActivity) {
  const start = calendar.getActivityStart(activity)?.valueOf() ?? Number.NaN;
  const end = calendar.getActivityEnd(activity)?.valueOf() ?? start;
  return { activity, start, end: Math.max(start, end) };
}
