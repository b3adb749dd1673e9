import { chromium } from 'playwright';
import buildForJourneys from '../build/build-for-journeys.ts';
import { CHROMIUM_ARGUMENTS, findChromium } from '../build/chromium.ts';
import { startApp } from '../build/start-app.ts';
import { measureLists } from './lists.ts';
import { measureStart } from './start.ts';

/*
 * Measures the main road in the built app. Times differ from machine to machine, so each stands beside that of
 * something well known from the same run.
 */
buildForJourneys();
const app = await startApp({ large: true });
const browser = await chromium.launch({ executablePath: await findChromium(), args: CHROMIUM_ARGUMENTS });
const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
const page = await browser.newPage({ baseURL: app.address, ...phone });

for (const measure of [measureStart, measureLists]) {
  for (const [name, value] of Object.entries(await measure(page))) console.log(`${name.padEnd(58)}${value}`);
}
await browser.close();
await app.close();
