import { may, mayField } from '../crm/access.ts';
import { nameFormatOf, nameOf, readerOf } from '../crm/field-readers.ts';
import { presenterOf, requestedFields } from '../crm/record-answer.ts';
import { cutPage, selectRecords } from '../crm/record-list.ts';
import { readOrder, sortByKey, sortKeyOf } from '../crm/record-order.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { findHits, wordsOf } from '../crm/search.ts';
import type { CrmUser } from '../crm/users.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import type { Call } from './call.ts';

/** A selected calendar: which records it shows, and whose. */
interface Choice {
  calendar: StoredRecord;
  owner: StoredRecord;
}

/** The calendars of the user, or those of colleagues that the user's client has stored. */
export function listCalendars(call: Call) {
  const { crm, user, request } = call;
  const { calendarFilter, calendars } = bodyMembers(request.body);
  const own = () => {
    const owner = crm.records.get('Users', user.id);
    return [...crm.records.all('Calendar')]
      .filter((calendar) => isOpen(user, calendar))
      .map((calendar) => ({ calendar, owner }));
  };
  const choices = calendarFilter === 'other_calendars' ? readChoices(call, calendars) : own();
  const readName = readerOf(crm, user, 'Calendar', 'name');
  return {
    calendars: choices.map(({ calendar, owner }) => {
      const ownerName = nameOf(crm, owner, nameFormatOf(user));
      const isTeam = owner._module === 'Teams';
      return {
        calendarId: calendar.id,
        userId: isTeam ? '' : owner.id,
        teamId: isTeam ? owner.id : '',
        module: calendar.calendar_module,
        start_field: calendar.event_start,
        end_field: calendar.event_end,
        name: readName?.(calendar),
        userName: isTeam ? '' : ownerName,
        teamName: isTeam ? ownerName : '',
        assigned_user_id: calendar.assigned_user_id,
      };
    }),
  };
}

/** The events of some calendars between two moments. An event that is in several calendars is only listed once. */
export function listEvents(call: Call) {
  const { calendarConfigurations, startDate, endDate } = bodyMembers(call.request.body);
  if (!startDate || !endDate) throw new ApiError('missing_parameter', 'The period is missing');
  const events = new Map<string, ReturnType<typeof describeEvent>>();
  for (const { calendar, owner } of readChoices(call, calendarConfigurations)) {
    for (const record of findEvents(call, calendar, owner, [startDate, endDate])) {
      if (!events.has(record.id)) events.set(record.id, describeEvent(call, calendar, record));
    }
  }
  return { data: [...events.values()] };
}

/** Users and teams in one list, to choose whose calendar to add. */
export function listUsersAndTeams({ crm, user, request }: Call) {
  const { query } = request;
  const wanted = String(query.module_list || 'Users,Teams').split(',');
  const [order = { name: 'date_modified', sign: -1 }] = readOrder(String(query.order_by ?? ''));
  const rows = ['Users', 'Teams'].flatMap((module) => {
    if (!wanted.includes(module)) return [];
    const scope = { crm, user, module };
    const keyOf = sortKeyOf(scope, order.name);
    const hits = findHits(
      scope,
      selectRecords(scope, crm.records.all(module), query),
      wordsOf(String(query.q ?? '')),
      ['name'],
    );
    return hits.map(({ record }) => ({ scope, record, key: keyOf(record) }));
  });
  const { items, next_offset } = cutPage(sortByKey(rows, order.sign), query);
  return {
    next_offset,
    records: items.map(({ scope, record }) => presenterOf(scope, requestedFields(scope, query))(record)),
  };
}

/** Without its dates, an event has no place in a calendar. */
function isOpen(user: CrmUser, calendar: StoredRecord): boolean {
  const module = moduleOf(calendar);
  const dates = [calendar.event_start, calendar.event_end].map(String);
  return may(user, 'list', module) && dates.every((name) => mayField(user, 'read', module, name));
}

/** Reads `{ calendarId, userId, teamId }`. Skips calendars and owners that no longer exist or are closed to the user. */
function readChoices({ crm, user }: Call, list: unknown): Choice[] {
  const entries = (Array.isArray(list) ? list : []).filter(isObject);
  return entries.flatMap(({ id, calendarId, userId, teamId }) => {
    const calendar = crm.records.find('Calendar', calendarId || id);
    const owner = userId ? crm.records.find('Users', userId) : crm.records.find('Teams', teamId);
    if (!calendar || !owner || !isOpen(user, calendar)) return [];
    return may(user, 'view', owner._module, owner) ? [{ calendar, owner }] : [];
  });
}

function findEvents(call: Call, calendar: StoredRecord, owner: StoredRecord, [from, to]: unknown[]) {
  const { crm, user } = call;
  const module = moduleOf(calendar);
  const { event_start: start, event_end: end } = calendar;
  // Events without a start, such as most tasks, are shown at their end.
  const hasBegun = [
    { [`${start}`]: { $lte: to } },
    { [`${start}`]: { $empty: '' }, [`${end}`]: { $lte: to } },
  ];
  const filter = [{ [`${end}`]: { $gte: from } }, { $or: hasBegun }];
  const records = selectRecords({ crm, user, module }, crm.records.all(module), { filter });

  const isTeam = owner._module === 'Teams';
  const people = isTeam ? crm.relations.related(owner, crm.schema.link('Teams', 'users')) : [owner];
  const guests = crm.schema.module(module).links.get('users');
  return records.filter((record) => {
    const expected = guests
      ? crm.relations.related(record, guests).map(({ id }) => id)
      : [record.assigned_user_id];
    return people.some(({ id }) => expected.includes(id));
  });
}

function describeEvent({ crm, user }: Call, calendar: StoredRecord, record: StoredRecord) {
  const { name: module, fields } = crm.schema.module(record._module);
  const links = fields.has('invitees') ? crm.schema.collectionLinks(module, 'invitees') : [];
  const guests = links.flatMap((link) => crm.relations.related(record, link));
  return {
    id: record.id,
    module,
    title: nameOf(crm, record),
    timeline_event_template: String(record.description ?? ''),
    start: record[String(calendar.event_start)] ?? '',
    end: record[String(calendar.event_end)] ?? '',
    color: calendar.color,
    assignedUserId: record.assigned_user_id,
    invitees: guests
      .filter((guest) => may(user, 'view', guest._module, guest))
      .map((guest) => ({
        id: guest.id,
        module: guest._module,
        name: nameOf(crm, guest, nameFormatOf(user)),
        picture: guest.picture ?? '',
      })),
  };
}

function moduleOf(calendar: StoredRecord): string {
  return String(calendar.calendar_module);
}
