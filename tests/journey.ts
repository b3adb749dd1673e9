import { setTimeout } from 'node:timers/promises';
import { merge } from 'lodash-es';
import { chromium, type FrameLocator, type Page } from 'playwright';
import { describe, test } from 'vitest';
import { CHROMIUM_ARGUMENTS, findChromium } from '../build/chromium.ts';
import { startApp } from '../build/start-app.ts';
import type { Fault, SampleServerOptions } from '../server/index.ts';

import type { ConfigChanges } from '../src/app/config/config.ts';
import { offline } from '../src/app/config/offline.ts';
import { areas } from '../src/areas.ts';
import type { App } from '../src/framework/app.ts';
import type { AreaRow } from '../src/ui/areas/area.ts';
import { enter } from './sign-in.ts';

export { enter, signIn, skipSetup } from './sign-in.ts';

/** The sample data is made for today: no journey begins in the last minute of a day. */
async function waitForMidnight(): Promise<void> {
  const rest = new Date().setHours(24, 0, 0, 0) - Date.now();
  if (rest < 60_000) await setTimeout(rest);
}

const DEVICES = { phone: { width: 390, height: 844 }, tablet: { width: 1024, height: 768 } };

/** A test of the built app: it has a server of its own, and a page of a phone's size that shows the login. */
export const journey = test
  .extend('chromiumPath', { scope: 'file' }, () => findChromium())
  .extend('browser', { scope: 'file' }, async ({ chromiumPath }, { onCleanup }) => {
    const launch = () => chromium.launch({ executablePath: chromiumPath, args: CHROMIUM_ARGUMENTS });
    // Once in thousands of times the browser itself dies at its start.
    const browser = await launch().catch(launch);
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
      /** Changes settings of the server, as an administrator does. */
      configure: (changes: object) => steer('POST', 'config', changes),
    };
  })
  .extend('page', async ({ app, browser, device }, { onCleanup }) => {
    const context = await browser.newContext({ baseURL: app.address, viewport: DEVICES[device] });
    onCleanup(() => context.close());
    context.setDefaultTimeout(30_000);
    const page = await context.newPage();
    await page.goto('/');
    return page;
  });

/** Goes on these journeys with a phone, and with a tablet, whose screen shows two things side by side. */
export function onEachDevice(journeys: () => void): void {
  describe.each(['phone', 'tablet'] as const)('on a %s', (device) => {
    journey.override({ device });
    journeys();
  });
}

/** Loads the page again with other settings, as somebody who runs the app would write into it. */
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

/** The screens' code comes while nothing else happens. Without it they can't open when there is no network. */
export async function waitForAreas(page: Page): Promise<void> {
  const views = Object.values<AreaRow>(areas).flatMap((row) => row.views ?? []);
  const places = views.map((view) => (typeof view === 'string' ? { baseType: view } : view));
  await page.waitForFunction((all) => (Reflect.get(window, 'app') as App).areas.hasLoaded(all), places);
}

/** Signs Sally in, and has her phone exchange changes with the server every second. */
export async function startBusySync(page: Page): Promise<void> {
  const { syncManager } = offline;
  const { txLog, wins } = syncManager.executors;
  const executors = { txLog: { ...txLog, interval: 1 }, wins: { ...wins, interval: 1 } };
  await changeSettings(page, { offline: { syncManager: { ...syncManager, syncTimeout: 1, executors } } });
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
}

/** Notes the requests to the server from now on, as "GET Accounts", but for those that keep the phone's records fresh. */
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

/** Without those that go on beside everything else: for the dashboards, and to register the phone. */
export const leaveOutBackground = (requests: string[]) =>
  requests.filter((request) => !/^POST bulk$|MobileDevices/.test(request));

/** The title of a screen, or the name of the record on it. */
export const getTitle = (page: Page | FrameLocator, name: string) =>
  page.getByRole('heading', { name, level: 1 });
