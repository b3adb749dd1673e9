/*
 * Checks the provider against a simulated network: the requests for extensions, and what happens
 * to the list of calendars when the server can't be reached. In the second case the same provider
 * loads twice, first without and then with calendars stored on the device.
 */
import { expect, test } from 'vitest';
import { app } from '../../../framework/app';
import { startApp } from '../../../test-app';
import { RequestTracker } from './request-tracker';
import { ServerCalendarProvider } from './server-calendar-provider';

type SentRequest = ReturnType<ReturnType<typeof startApp>['last']>;

test('lets extensions ask the server for the available calendars', async () => {
  const network = startApp();
  const provider = new ServerCalendarProvider(new RequestTracker());
  const definitions = provider.getCalendarDefs([{ id: 'x', calendarId: 'c1', assigned_user_id: 'sally' }]);
  const { body } = await network.next('Calendar/getCalendarDefs');
  // The owner is read from assigned_user_id but sent as userId.
  expect(JSON.parse(String(body))).toEqual({ calendars: [{ id: 'x', calendarId: 'c1', userId: 'sally' }] });
  await network.answer('Calendar/getCalendarDefs', { c1: { color: 'red' } });
  expect(await definitions).toEqual({ c1: { color: 'red' } });

  const modules = provider.loadModules();
  await network.answer('Calendar/modules', ['Calls']);
  expect(await modules).toEqual(['Calls']);
});

test.each([
  ['nobody answers', (request: SentRequest) => request.fail('error')],
  ['the sign-in page of a Wi-Fi answers', (request: SentRequest) => request.answer('<h1>Welcome</h1>')],
  ['a proxy says that the server is down', (request: SentRequest) => request.answer('<h1>Down</h1>', 503)],
])('the calendars on the device are used when %s', async (_what, end) => {
  const network = startApp();
  Object.assign(app, { network: { type: 'wifi' } });
  const provider = new ServerCalendarProvider(new RequestTracker());
  // Starts loading and ends all requests sent so far in the same way, since own and other
  // calendars are requested separately. The result is true if loading succeeded. Both outcomes are
  // handled at once, so a rejection is never left unhandled.
  const load = async () => {
    const loaded = provider.loadConfiguration().then(
      () => true,
      () => false,
    );
    await network.next('Calendar/calendars');
    for (const request of network.sent.splice(0)) await end(request);
    return loaded;
  };
  // Nothing is stored yet, so there is nothing to fall back on and the error reaches the caller.
  expect(await load()).toBe(false);
  const value = { my_calendars: [{ id: 'c1', calendarId: 'c1', module: 'Calls' }], other_calendars: [] };
  app.settingsStore.setSetting({ store: 'calendar', name: 'userCalendars', value });
  expect(await load()).toBe(true);
  // The stored calendars count only after this call, because loading alone doesn't change the ones
  // in use.
  provider.applyConfiguration();
  expect(provider.getCandidateModules()).toEqual(['Calls']);
});
