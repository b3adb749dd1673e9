import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const calendars = [
  { id: 'meetings', calendar_module: 'Meetings', event_start: 'date_start', event_end: 'date_end' },
  { id: 'tasks', calendar_module: 'Tasks', event_start: 'date_start', event_end: 'date_due' },
];
const meeting = (id: string, from: string, to: string) => ({
  id,
  name: id,
  date_start: `2026-06-${from}:00Z`,
  date_end: `2026-06-${to}:00Z`,
});

const data = {
  records: {
    Calendar: calendars.map((calendar) => ({ name: calendar.calendar_module, ...calendar })),
    Meetings: [
      meeting('before', '02T20:00', '02T22:00'),
      meeting('night', '02T22:00', '03T02:00'),
      meeting('shared', '03T09:00', '03T10:00'),
      meeting('of Lin', '03T09:30', '03T10:00'),
      meeting('after', '04T09:00', '04T10:00'),
    ],
    Tasks: [{ id: 'task', name: 'task', date_due: '2026-06-03T12:00:00Z', assigned_user_id: 'user-sally' }],
    Teams: [{ id: '1', name: 'Global' }],
  },
  links: {
    user_meetings: [
      ...['before', 'night', 'shared', 'after'].map((id): [string, string] => ['user-sally', id]),
      ...['shared', 'of Lin'].map((id): [string, string] => ['user-lin', id]),
    ],
    team_members: [['1', 'user-lin'] as [string, string]],
  },
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

const day = { startDate: '2026-06-03T00:00:00.000Z', endDate: '2026-06-03T23:59:59.999Z' };

async function eventsOf(calendarConfigurations: unknown) {
  const { body } = await sally.send('POST Calendar/getEvents', { body: { calendarConfigurations, ...day } });
  return body.data.map(({ id }: { id: string }) => id);
}

it('a day has the events of the selected calendars, of the user and of colleagues', async () => {
  const own = (await sally.send('POST Calendar/calendars', { body: { calendarFilter: 'my_calendars' } }))
    .body;
  expect(own.calendars).toMatchObject([
    { calendarId: 'meetings', userId: 'user-sally', module: 'Meetings', end_field: 'date_end' },
    { calendarId: 'tasks', userId: 'user-sally', module: 'Tasks', end_field: 'date_due' },
  ]);
  expect(await eventsOf(own.calendars)).toEqual(['night', 'shared', 'task']);

  const added = [
    { calendarId: 'meetings', teamId: '1' },
    { calendarId: 'gone', userId: 'user-lin' },
  ];
  const body = { calendarFilter: 'other_calendars', calendars: added };
  const others = (await sally.send('POST Calendar/calendars', { body })).body.calendars;
  expect(others).toMatchObject([{ teamName: 'Global', userName: '', name: 'Meetings' }]);
  const ofLin = await (await server.signIn('lin')).send('POST Calendar/calendars', { body });
  expect(ofLin.body.calendars).toMatchObject([{ name: 'Termine' }]);
  expect(await eventsOf(others)).toEqual(['shared', 'of Lin']);
  expect(await eventsOf([...own.calendars, ...others])).toEqual(['night', 'shared', 'task', 'of Lin']);
});

it('one search finds both users and teams', async () => {
  const found = (query: object) =>
    sally.ids('GET Calendar/usersAndTeams', { order_by: 'name:asc', ...query });
  expect(await found({ q: 'l' })).toEqual(expect.arrayContaining(['1', 'user-lin']));
  expect(await found({ q: 'glob' })).toEqual(['1']);
  expect(await found({ module_list: 'Teams' })).toEqual(['1']);
});
