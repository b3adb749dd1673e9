/*
 * Runs the push service against a fake network and a stubbed native bridge. The bridge answers at
 * once from a shared table or from a test's own function, whereas requests wait until the test
 * answers or fails them. The tests therefore start a call without awaiting it, settle its requests
 * in the expected order and await the result last.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import * as userCache from '../../login/user-cache';
import { startApp } from '../../test-app';
import { keepSignOut } from './kept-sign-out';
import { PushNotifications, PushStatus } from './push-notifications';

/**
 * Maps an action of the bridge to its answer. The setup before each test resets only the two
 * entries it names, so any other entry would carry over.
 */
const answers: Record<string, unknown> = {};
let network: FakeNetwork;

beforeEach(() => {
  network = startApp({ user: { id: 'sally' } });
  Object.assign(app, { isNative: true, started: true, userCache });
  app.supportedFeatures = { ...app.supportedFeatures, pushNotifications: true };
  Object.assign(answers, { getUserPermission: true, getDeviceToken: 'new-token' });
  vi.stubGlobal('window', {
    nativeBridge: {
      exec: (success: (answer: unknown) => void, _failure: unknown, _service: string, action: string) =>
        success(answers[action]),
    },
  });
});

test('replaces the existing registration of a phone, also one that is still running', async () => {
  app.cache.set('push_notifications', JSON.stringify({ userId: 'sally', token: 'old-token' }));
  const push = new PushNotifications();
  // Both calls start before any answer, so the second has to wait for the first.
  const registering = [push.registerForNotifications(), push.registerForNotifications()];
  for (const id of [1, 2]) {
    await network.next('MobileDevices');
    // A count of two would mean that the second registration had not waited.
    expect(network.sent).toHaveLength(1);
    // The first round finds d1 and gets d2 for the new registration. The second round finds d2 and
    // gets d3.
    await network.answer('MobileDevices', { records: [{ id: `d${id}` }] });
    await network.answer(`MobileDevices/d${id}`, {});
    await network.answer('MobileDevices', { id: `d${id + 1}` });
  }
  expect(await Promise.all(registering)).toEqual([PushStatus.OK, PushStatus.OK]);
  expect(push.readTokenFromCache()).toBe('new-token');
});

test.each(['initialize', 'getUserPermission', 'getDeviceToken'])(
  'registers the phone although it has not answered an earlier call of %s',
  async (silent) => {
    // Holds the action to ignore once. After the first match the array is empty, so a repeated
    // call gets its answer.
    const unanswered = [silent];
    const exec = (
      success: (answer: unknown) => void,
      _failure: unknown,
      _service: string,
      action: string,
    ) => {
      if (action === unanswered[0]) unanswered.pop();
      else success(answers[action] ?? { name: action });
    };
    vi.stubGlobal('window', { nativeBridge: { exec } });
    const push = new PushNotifications();
    // Not awaited, because one of the calls behind it gets no answer.
    push.initialize();
    // Waits until the bridge has swallowed the call; otherwise the second start could be the one
    // left without an answer.
    await expect.poll(() => unanswered).toEqual([]);
    const registering = push.initialize();
    await network.answer('MobileDevices', { id: 'd1' });
    expect(await registering).toBe(PushStatus.OK);
  },
);

test('the server learns of a sign-out without a network before it registers the next user', async () => {
  const secrets = new Map<string, string>();
  const keychain = {
    setWithNoCache: (key: string, value: string) => secrets.set(key, value),
    fetchWithNoCache: async (key: string) => secrets.get(key),
    cut: (key: string) => secrets.delete(key),
  };
  Object.assign(app, { keychain });
  // The setup before each test does not touch the keychain, so it is removed here, even if an
  // expectation fails.
  onTestFinished(() => void Object.assign(app, { keychain: undefined }));
  // Without a device id, keepSignOut would store nothing.
  const options = { device_id: 'phone-1' };
  app.api.logout({ error: (failure) => keepSignOut(failure, options) }, options);
  await network.sent.pop()?.fail('error');
  // The next user's token differs from the former one, so the check of the header below can tell
  // whose token was sent.
  app.api.takeTokens({ access_token: 'next' });

  const push = new PushNotifications();
  // Returns finish as a function, so that the caller can first decide how the repeated sign-out
  // ends. The registration goes on only after that.
  const register = async () => {
    const done = push.registerForNotifications();
    const request = await network.next('oauth2/logout');
    network.sent.pop();
    return { request, finish: () => network.answer('MobileDevices', { id: 'd1' }).then(() => done) };
  };
  // Neither a failed connection nor a page that isn't JSON counts as an answer. The sign-out stays
  // in the keychain both times, and the registration still succeeds.
  for (const isFromWifi of [false, true]) {
    const { request, finish } = await register();
    await (isFromWifi ? request.answer('<html>Sign in to this Wi-Fi</html>') : request.fail('error'));
    expect(await finish()).toBe(PushStatus.OK);
    // Forgets the registration, so that the next round has to register again.
    app.cache.cut('push_notifications');
  }
  const { request, finish } = await register();
  expect([request.headers['OAuth-Token'], JSON.parse(String(request.body))]).toEqual([
    'token',
    expect.objectContaining({ token: 'token', device_id: 'phone-1' }),
  ]);
  // A proper answer at last removes the kept request, which leaves the keychain empty.
  await request.answer({});
  expect(await finish()).toBe(PushStatus.OK);
  expect(secrets.size).toBe(0);
});

test("sends nothing without the user's permission", async () => {
  answers.getUserPermission = false;
  expect(await new PushNotifications().registerForNotifications()).toBe(PushStatus.BLOCKED_BY_USER);
});

// The second value tells whether the save request gets an answer, the third what the server
// reports when the user is read afterwards. That report decides: a lost answer still counts as
// success if the change is there.
test.each<[what: string, isAnswered: boolean, stored: boolean]>([
  ['saves', true, true],
  ['saves, but does not answer', false, true],
  ['does not save', false, false],
])(
  'the server %s a change of the notifications, and has no reason to ask for a sync',
  async (_what, isAnswered, stored) => {
    Object.assign(app, { network: { type: 'wifi' } });
    app.cache.set('userpref:hash', 'old');
    const save = (isOn: boolean) => new PushNotifications().saveKorvelSettings({ on_mention: isOn });
    const saving = save(true);
    // The expected rejection gets its handler before any request ends, so it never goes unhandled.
    const end = stored ? saving : expect(saving).rejects.toThrow();
    const request = await network.next('me/preferences');
    // The old hash is gone as soon as the save is on its way.
    expect(app.cache.get('userpref:hash')).toBeUndefined();
    await (isAnswered ? request.answer({ _hash: 'newer' }) : request.fail('error'));
    await network.answer('/me?', { current_user: { _hash: 'newest', preferences: { on_mention: stored } } });
    await end;
    // The hash from reading the user wins over "newer" from the save's own answer.
    expect(app.cache.get('userpref:hash')).toBe('newest');
    // Without any answer, the server may have changed nothing.
    const isLost = expect(save(!stored)).rejects.toThrow();
    await (await network.next('me/preferences')).fail('error');
    await (await network.next('/me?')).fail('error');
    await isLost;
    expect(app.cache.get('userpref:hash')).toBe('newest');
  },
);

test('notifications that were turned off stay off, even if the connection ends after the save', async () => {
  Object.assign(app, { network: { type: 'wifi' } });
  app.user.setPreference('on_mention', true);
  const saving = new PushNotifications().saveKorvelSettings({ on_mention: false });
  await network.answer('me/preferences', { on_mention: false, _hash: 'new' });
  // The save was answered, so losing only the second request must not reject or bring back the old
  // preference.
  await (await network.next('/me?')).fail('error');
  await saving;
  expect(app.cache.get('user')).toMatchObject({ _hash: 'new', preferences: { on_mention: false } });
});

test("an extension's functions get the phone's events once, however often the service starts", async () => {
  // Collects the callback of each start, because the phone could send its events to any of them.
  const listeners: ((event: unknown) => void)[] = [];
  const starts: unknown[] = [];
  const exec = (
    success: (answer: unknown) => void,
    _failure: unknown,
    _service: string,
    action: string,
    args: unknown,
  ) => {
    if (action === 'initialize') {
      listeners.push(success);
      starts.push(args);
    }
    success(answers[action] ?? { name: 'initialize' });
  };
  vi.stubGlobal('window', { nativeBridge: { exec } });
  const push = new PushNotifications();
  // Keeps the registration and its requests out of this test.
  vi.spyOn(push, 'registerForNotifications').mockResolvedValue(PushStatus.OK);
  const notificationreceive = vi.fn();
  app.started = false;
  await push.initialize({ events: { notificationreceive } });
  app.started = true;
  await Promise.all([push.initialize(), push.initialize()]);
  // "News" comes back after "Updates", so settings must be compared with those of the latest
  // start, not with all earlier ones.
  for (const channelTitle of ['News', 'Updates', 'News']) {
    await push.initialize({ onForegroundMsg: 1, channelTitle });
  }
  await push.initialize();
  // Seven calls lead to four starts. The two parallel calls and the last one, which pass no
  // options, add none.
  expect(starts).toEqual([
    [0, expect.any(String)],
    [1, 'News'],
    [1, 'Updates'],
    [1, 'News'],
  ]);
  // The event reaches all four callbacks, yet the extension's function may run only once.
  for (const listen of listeners) listen({ name: 'notificationreceive', data: 'hello' });
  expect(notificationreceive.mock.calls).toEqual([['hello']]);
});
