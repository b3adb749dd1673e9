import { setTimeout } from 'node:timers/promises';
import { merge } from 'lodash-es';
import { chromium, type FrameLocator, type Page } from 'playwright';
import { describe, test } from 'vitest';
import { findChromium } from '../build/chromium.ts';
import { startApp } from '../build/start-app.ts';
import type { Fault, SampleServerOptions } from '../server/index.ts';
import type { ConfigChanges } from '../src/app/config/config.ts';
import { offline } from '../src/app/config/offline.ts';
import { enter } from './sign-in.ts';

export { enter, signIn, skipSetup } from './sign-in.ts';
export { waitForAreas } from './wait-for-areas.ts';

/** The sample data depends on today's date, so no journey starts in the last minute of a day. */
async function waitForMidnight(): Promise<void> {
  const rest = new Date().setHours(24, 0, 0, 0) - Date.now();
  if (rest < 60_000) await setTimeout(rest);
}

const DEVICES = { phone: { width: 390, height: 844 }, tablet: { width: 1024, height: 768 } };

/** Very rarely, the browser itself crashes when it starts. */
const startTwice = <Started>(start: () => Promise<Started>) => start().catch(start);

/** A test of the built app. It has its own server, and a phone-sized page that shows the login screen. */
export const journey = test
  .extend('launchOptions', { scope: 'file' }, () => findChromium())
  .extend('browser', { scope: 'file' }, async ({ launchOptions }, { onCleanup }) => {
    const browser = await startTwice(() => chromium.launch(launchOptions));
    onCleanup(() => browser.close());
    return browser;
  })
  .extend('server', (): SampleServerOptions => ({}))
  .extend('device', (): keyof typeof DEVICES => 'phone')
  .extend('app', async ({ server }, { onCleanup }) => {
    await waitForMidnight();
    const { address, close } = await startApp(server);
    onCleanup(close);
    const steer = (method: string, path: string, body?: unknown) =>
      fetch(`${address}/_sample/${path}`, { method, body: JSON.stringify(body) });
    return {
      address,
      fail: (fault: Fault) => steer('POST', 'faults', fault),
      recover: () => steer('DELETE', 'faults'),
      /** Changes settings of the server, like an administrator. */
      configure: (changes: object) => steer('POST', 'config', changes),
    };
  })
  .extend('page', async ({ app, launchOptions, device }, { onCleanup }) => {
    const options = { ...launchOptions, baseURL: app.address, viewport: DEVICES[device] };
    // With its own profile, the browser writes the phone's database to files. In a private window, like those of
    // `newContext`, each access to them would take many times as long.
    const context = await startTwice(() => chromium.launchPersistentContext('', options));
    onCleanup(() => context.close());
    context.setDefaultTimeout(30_000);
    const [page = await context.newPage()] = context.pages();
    await page.goto('/');
    return page;
  });

/** Runs these journeys on a phone and on a tablet, whose screen shows two things side by side. */
export function onEachDevice(journeys: () => void): void {
  describe.each(['phone', 'tablet'] as const)('on a %s', (device) => {
    journey.override({ device });
    journeys();
  });
}

/** Reloads the page with other settings, as an administrator would write them into the page. */
export async function changeSettings(page: Page, changes: ConfigChanges): Promise<void> {
  const { origin } = new URL(page.url());
  await page.route(
    (address) => address.origin === origin && address.pathname === '/',
    async (route) => {
      const answer = await route.fetch();
      const change = (_all: string, tag: string, text: string) =>
        tag + JSON.stringify(merge(JSON.parse(text), changes));
      const body = (await answer.text()).replace(/(<script[^>]*id="settings"[^>]*>)([^<]*)/, change);
      await route.fulfill({ response: answer, body });
    },
  );
  await page.reload();
}

/** Signs Sally in, and makes her phone exchange changes with the server every second. */
export async function startBusySync(page: Page): Promise<void> {
  const { syncManager } = offline;
  const { txLog, wins } = syncManager.executors;
  const executors = { txLog: { ...txLog, interval: 1 }, wins: { ...wins, interval: 1 } };
  await changeSettings(page, { offline: { syncManager: { ...syncManager, syncTimeout: 1, executors } } });
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
}

/** Records the requests to the server from now on, as "GET Accounts", without those that update the phone's records. */
export function noteRequests(page: Page): string[] {
  const requests: string[] = [];
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url());
    const [, path] = pathname.split(/^\/rest\/v\w+\//);
    const isDownload = searchParams.get('view') === 'edit' && searchParams.has('max_num');
    const isExchange = isDownload || searchParams.has('deleted') || path === 'ping/whattimeisit';
    if (path && !isExchange) requests.push(`${request.method()} ${path}`);
  });
  return requests;
}

/** Leaves out background requests, which load dashboards and register the phone. */
export const leaveOutBackground = (requests: string[]) =>
  requests.filter((request) => !/^POST bulk$|MobileDevices/.test(request));

/** The title of a screen, or the name of the record that it shows. */
export const getTitle = (page: Page | FrameLocator, name: string) =>
  page.getByRole('heading', { name, level: 1 });
