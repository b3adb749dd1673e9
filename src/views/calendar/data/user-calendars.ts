import { calendarConstants } from '../../../app/utils/calendar-constants';
import { membersOf } from '../../../framework/utils/members';

const { MY, OTHER } = calendarConstants.CalendarFilters;

/** The user's own calendars, or those of others. */
export type CalendarGroup = typeof MY | typeof OTHER;

/** Identifies a calendar. Several users can share the same definition. */
export interface CalendarKey {
  calendarId: string;
  userId?: string;
  teamId?: string;
}

/** A calendar as the server describes it, and whether its events are shown. */
export interface UserCalendar extends CalendarKey {
  id: string;
  module?: string;
  start_field?: string;
  end_field?: string;
  name?: string;
  userName?: string;
  teamName?: string;
  assigned_user_id?: string;
  selected?: boolean;
}

export type UserCalendars = Record<CalendarGroup, UserCalendar[]>;

declare module '../../../app/stores/settings-store' {
  interface StoredSettings {
    calendar: { weekStart?: unknown; userCalendars?: UserCalendars; [name: string]: unknown };
  }
}

export const NO_CALENDARS: UserCalendars = { [MY]: [], [OTHER]: [] };

/** Reads the calendars in a response. The server sends them as an array or as an object. */
export function readCalendars(answer: unknown): UserCalendar[] {
  return Object.values(membersOf(membersOf(answer).calendars)).map((entry) => {
    const calendar = membersOf(entry);
    const calendarId = String(calendar.calendarId || calendar.id);
    return { ...calendar, calendarId, id: String(calendar.id || calendarId) };
  });
}

/**
 * Finds a calendar in a group. The user's own group contains each definition once, the group of others once per owner.
 */
export function findCalendar(
  calendars: UserCalendar[],
  { calendarId, userId, teamId }: CalendarKey,
  group: CalendarGroup,
): UserCalendar | undefined {
  const isOwner = (calendar: UserCalendar) =>
    group === MY || (userId ? calendar.userId === userId : calendar.teamId === teamId);
  return calendars.find((calendar) => calendar.calendarId === calendarId && isOwner(calendar));
}

/** Applies the user's choices to the server's calendars. New calendars are visible. */
export function mergeCalendars(
  fromServer: UserCalendar[],
  stored: UserCalendar[],
  group: CalendarGroup,
): UserCalendar[] {
  return fromServer.map((calendar) => {
    const known = findCalendar(stored, calendar, group);
    return { ...calendar, selected: calendar.selected ?? (known ? Boolean(known.selected) : true) };
  });
}
