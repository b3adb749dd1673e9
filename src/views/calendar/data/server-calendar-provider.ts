/*
 * Keeps the user's list of calendars in step with the server and loads the events of the selected
 * ones. The list goes from the server through a merge with the stored choices into the settings
 * store. From there, applyConfiguration copies it into the provider, whose other methods answer
 * from that copy. So loadConfiguration has to come first and applyConfiguration after it. If the
 * server's list hasn't been read by the time activities are loaded, loadActivities does both steps
 * itself.
 */
import { groupBy, uniq } from 'lodash-es';
import { calendarConstants } from '../../../app/utils/calendar-constants';
import { isOnline } from '../../../app/utils/connection';
import { getReadableText } from '../../../app/utils/readable-text';
import { app } from '../../../framework/app';
import { membersOf } from '../../../framework/utils/members';
import { type CalendarActivity, type DateFields, isFoundBy, type Period } from './calendar-activity';
import type { CalendarBackEnd, LoadedActivities } from './calendar-back-end';
import type { RequestTracker } from './request-tracker';
import { endUnlessUnreachable } from './unreachable-server';
import {
  type CalendarGroup,
  mergeCalendars,
  NO_CALENDARS,
  readCalendars,
  type UserCalendar,
  type UserCalendars,
} from './user-calendars';

const { CalendarFilters, CalendarTypes } = calendarConstants;
const { MY, OTHER } = CalendarFilters;
const SETTING = { store: 'calendar', name: 'userCalendars' } as const;

/** The calendars of the user and of others, for servers that support them. */
export class ServerCalendarProvider implements CalendarBackEnd {
  readonly #requests: RequestTracker;
  /**
   * The calendars in use. Changes in the settings store have no effect on them until
   * applyConfiguration runs.
   */
  #calendars = NO_CALENDARS;
  /** The calendars were loaded from the server. */
  #isConfigured = false;

  constructor(requests: RequestTracker) {
    this.#requests = requests;
  }

  // Available and visible calendars

  /** While the server can't be reached, the device's stored list of calendars is used. */
  async loadConfiguration(): Promise<void> {
    const stored = Object.values(this.getLocalCalendars()).flat();
    // Without stored calendars any error reaches the caller, as there is nothing to show instead.
    // With stored ones, the server is asked only when online, and a failure to reach it is
    // ignored.
    if (!stored.length) await this.#readConfiguration();
    else if (isOnline()) await this.#readConfiguration().catch(endUnlessUnreachable);
  }

  async #readConfiguration(): Promise<void> {
    // If either request fails, nothing is saved, so the stored list is never replaced by half of a
    // new one.
    const [mine, others] = await Promise.all([this.loadCalendars(MY), this.loadCalendars(OTHER)]);
    // Read after the requests have ended, so that calendars the user has hidden or shown in the
    // meantime keep that choice.
    const stored = this.getLocalCalendars();
    this.saveUserCalendars({
      [MY]: mergeCalendars(mine, stored[MY], MY),
      [OTHER]: mergeCalendars(others, stored[OTHER], OTHER),
    });
    // Stays false when the stored list was used instead, which makes loadActivities ask the server
    // again.
    this.#isConfigured = true;
  }

  applyConfiguration(): void {
    this.#calendars = this.getLocalCalendars();
  }

  /** Loads the details of the user's calendars, or of other users' calendars stored on the device. */
  async loadCalendars(calendarFilter: CalendarGroup, others?: UserCalendar[]): Promise<UserCalendar[]> {
    const answer = await this.#requests.track(
      app.api.callAsync('create', app.api.buildURL('Calendar/calendars'), {
        calendarType: CalendarTypes.MAIN,
        calendarFilter,
        viewSource: 'main-panel',
        layout: 'main-scheduler',
        recordModule: 'Calendar',
        calendars: calendarFilter === MY ? [] : (others ?? this.getLocalCalendars()[OTHER]),
      }),
    );
    return readCalendars(answer);
  }

  getLocalCalendars(): UserCalendars {
    return app.settingsStore.getSetting(SETTING) ?? NO_CALENDARS;
  }

  saveUserCalendars(value: UserCalendars): void {
    app.settingsStore.setSetting({ ...SETTING, value });
  }

  /**
   * The user's own calendars come first, so a search for a module's calendar prefers them.
   */
  get #allCalendars(): UserCalendar[] {
    return [...this.#calendars[MY], ...this.#calendars[OTHER]];
  }

  /**
   * Calendars that aren't selected count too. Modules appear once, even if several calendars show
   * them.
   */
  getCandidateModules(): string[] {
    const { nonCalendarableModules } = app.config.modules;
    const modules = uniq(this.#allCalendars.map(({ module = '' }) => module));
    return modules.filter((module) => !nonCalendarableModules.includes(module));
  }

  showsOwn(module: string): boolean {
    return this.#calendars[MY].some((calendar) => calendar.selected && calendar.module === module);
  }

  /**
   * Takes the fields of the first calendar with this module, and returns undefined if there is
   * none.
   */
  getDateFieldsNames(module: string): DateFields | undefined {
    const calendar = this.#allCalendars.find((each) => each.module === module);
    if (!calendar) return undefined;
    return { dateStartField: calendar.start_field ?? '', dateEndField: calendar.end_field ?? '' };
  }

  // Activities

  /** The server can't search, so the events are filtered here. */
  async loadActivities(period: Period, _modules: string[], query: string): Promise<LoadedActivities> {
    // After a start without a connection, the first load of activities catches up on the list of
    // calendars. If that fails as well, the error goes to the caller and no events are requested.
    if (!this.#isConfigured) {
      await this.#readConfiguration();
      this.applyConfiguration();
    }
    // Only the keys of the selected calendars are sent, not their names or fields.
    const calendarConfigurations = this.#allCalendars
      .filter(({ selected }) => selected)
      .map(({ id, calendarId, userId, teamId }) => ({ id, calendarId, userId, teamId }));
    const answer = await this.#requests.track(
      app.api.callAsync('create', app.api.buildURL('Calendar/getEvents'), {
        calendarConfigurations,
        startDate: period.startDate.toISOString(),
        endDate: period.endDate.toISOString(),
      }),
    );
    const { data } = membersOf(answer);
    // An answer without a list of events counts as a period without activities.
    const activities = (Array.isArray(data) ? data : []).map(readEvent);
    // Modules without a matching event get no entry at all, not an empty list.
    return { moduleRecords: groupBy(activities.filter(isFoundBy(query)), '_module') };
  }

  // For extensions

  /** Loads descriptions of calendars and their fields. */
  getCalendarDefs(calendars: UserCalendar[]): Promise<unknown> {
    const data = calendars.map(({ id, calendarId, assigned_user_id: userId }) => ({
      id,
      calendarId,
      userId,
    }));
    const url = app.api.buildURL('Calendar/getCalendarDefs');
    return this.#requests.track(app.api.callAsync('create', url, { calendars: data }));
  }

  /** Loads the modules that can have calendars. */
  loadModules(): Promise<unknown> {
    return this.#requests.track(app.api.callAsync('read', app.api.buildURL('Calendar/modules')));
  }
}

/** The description is HTML, of which only the text is shown. */
function readEvent(value: unknown): CalendarActivity {
  const event = membersOf(value);
  // A text that the browser doesn't accept as a color, such as an empty one, becomes undefined and
  // never reaches the styles.
  const color = String(event.color ?? '');
  return {
    id: String(event.id),
    name: String(event.title ?? ''),
    description: getReadableText(String(event.timeline_event_template ?? '')),
    date_start: String(event.start ?? ''),
    date_end: String(event.end ?? ''),
    color: CSS.supports('color', color) ? color : undefined,
    originalItem: event,
    _module: String(event.module),
  };
}
