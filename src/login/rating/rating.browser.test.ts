import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import type { LoginConfig } from '../login-config';
import { NpsManager } from './nps-manager';
import { isRatingDue, isStoreAddress } from './rating-schedule';

const show = vi.fn();

const DAY = 86_400_000;
const rules = [
  { days: 7, sessions: 5 },
  { days: 30, sessions: 10 },
];

test.each([
  ['seven days and six visits', { kStartDate: 0, kSessionCount: 6 }, 7 * DAY, true],
  ['as many visits as the rule says', { kStartDate: 0, kSessionCount: 5 }, 7 * DAY, false],
  ['an hour short of seven days', { kStartDate: 0, kSessionCount: 6 }, 7 * DAY - 1, false],
  ['the next rule', { kAttemptIndex: 1, kStartDate: 0, kSessionCount: 6 }, 7 * DAY, false],
  ['nothing counted yet', {}, 7 * DAY, false],
])('after %s, asking is due: %o', (_case, progress, now, isDue) => {
  expect(isRatingDue(progress, rules, now)).toBe(isDue);
});

test.each([
  ['itms-apps://apps/id1', true, true],
  ['https://play.google.com/store/apps/details?id=crm', false, true],
  ['MARKET://details?id=crm', false, true],
  ['https://shop.example/store/apps/details?id=crm', false, false],
  ['market://details?id=crm', true, false],
])('%s, on an iPhone: %o, is a page of the store: %o', (address, isIos, isStore) => {
  expect(isStoreAddress(address, isIos)).toBe(isStore);
});

let settings: Partial<LoginConfig>;
const signIn = () => app.trigger('app:login:success', {});
const open = (root: string) => {
  app.trigger('app:view:change', { root });
  return new Promise((resolve) => setTimeout(resolve));
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  startApp();
  show.mockReset();
  Object.assign(app, {
    areas: { load: async () => ({ RatingActionSheetView: { show } }) },
    controller: { layoutManager: { watchShown: () => () => true } },
  });
  settings = {};
  const change = (changes: object) => Object.assign(settings, changes);
  app.augment('loginManager', { getSetting: () => settings, setSetting: change } as never);
  app.augment('npsManager', new NpsManager());
  app.npsManager.init();
});
afterEach(() => {
  app.off();
  vi.useRealTimers();
});

test('asks the user on the search screen after a week of visits, and again a month after a refusal', async () => {
  signIn();
  for (let visit = 0; visit < 5; visit++) {
    app.npsManager.onAppResume();
    vi.setSystemTime(Date.now() + 61_000);
    app.npsManager.onAppPause();
  }
  vi.setSystemTime(Date.now() + 7 * DAY);
  app.npsManager.onAppResume();
  await open('Modules');
  const own = settings;
  settings = {};
  signIn();
  await open('Search');
  expect(show).not.toHaveBeenCalled();
  settings = own;
  await Promise.all([open('Search'), open('Search')]);
  expect(show).toHaveBeenCalledOnce();
  show.mock.lastCall?.[0].onCancel();
  expect(settings).toMatchObject({ kAttemptIndex: 1, kSessionCount: 0 });
  await open('Search');
  expect(show).toHaveBeenCalledOnce();
});

test('ignores short visits, and after a rating skips to the last rule', () => {
  signIn();
  app.npsManager.onAppResume();
  vi.setSystemTime(Date.now() + 30_000);
  app.npsManager.onAppPause();
  expect(settings.kSessionCount).toBe(1);

  Object.assign(settings, { kAttemptIndex: 2, kSessionCount: 9, kLastFeedbackSubmitDate: 1 });
  app.trigger('app:upgraded');
  signIn();
  expect(settings).toMatchObject({ kAttemptIndex: 2, kSessionCount: 10 });
});
