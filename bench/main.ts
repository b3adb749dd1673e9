import { type Browser, chromium } from 'playwright';
import buildForJourneys from '../build/build-for-journeys.ts';
import { findChromium } from '../build/chromium.ts';
import { startApp } from '../build/start-app.ts';
import { enter } from '../tests/sign-in.ts';
import { measureCalendar } from './calendar.ts';
import { measureCallers } from './callers.ts';
import { measureCharts } from './charts.ts';
import { measureFieldRules } from './field-rules.ts';
import { type Figure, misses, printFigures } from './figures.ts';
import { measureLists } from './lists.ts';
import { measureMaps } from './maps.ts';
import { measureOfflineMode } from './offline.ts';
import { measurePictures } from './pictures.ts';
import { measureQuotes } from './quotes.ts';
import { enlargeForm, measureRecords } from './records.ts';
import { measureReports } from './reports.ts';
import { measureServer } from './server.ts';
import { measureSlowPhone } from './slow-phone.ts';
import { measureStart, measureStartUpScript } from './start.ts';

const phone = {
  viewport: { width: 390, height: 844 },
  isMobile: true,
  hasTouch: true,
  reducedMotion: 'reduce',
} as const;

/*
 * Measures the most common actions in the built app. Times differ between machines, so each is compared with a
 * well-known operation from the same run. Only the times of a slow phone are absolute. With `--check`, a missed goal is
 * a failure. With `--slow-phone`, only the slow phone is measured.
 */
await buildForJourneys();
const browser = await chromium.launch(await findChromium());
const figures = process.argv.includes('--slow-phone') ? [] : await measureBesideYardsticks(browser);
if (figures.length) printFigures(figures);
const slowFigures = await measureSlowPhone(phone);
console.log('\nFrom the tap to the first content, on a phone with a slow processor');
printFigures(slowFigures);
await browser.close();
if (process.argv.includes('--check') && [...figures, ...slowFigures].some(misses)) process.exitCode = 1;

async function measureBesideYardsticks(browser: Browser): Promise<Figure[]> {
  const app = await startApp({ large: true, offline: false });
  const options = { baseURL: app.address, ...phone };
  const context = await browser.newContext(options);
  const page = await context.newPage();
  // A measured browser sends every log line to the measuring process, which takes longer than drawing many a screen.
  await page.addInitScript('console.log = () => {}');
  await enlargeForm(page);
  await page.goto('/');
  await enter(page);

  const figures: Figure[] = [...(await measureServer()), await measureStartUpScript()];
  for (const measure of [measureStart, measureLists, measureRecords]) figures.push(...(await measure(page)));
  const openingRecord = figures.find(({ what }) => what === 'Opening a record')?.value ?? Number.NaN;
  figures.push(...(await measureCharts(page, openingRecord)));
  const openingList = figures.find(({ what }) => what === 'Opening a list of 20')?.value ?? Number.NaN;
  figures.push(...(await measureCalendar(page, openingList)));
  figures.push(...(await measureReports(page, openingList)));
  figures.push(...(await measurePictures(page)));
  figures.push(...(await measureMaps(page)));
  figures.push(...(await measureFieldRules(browser, options)));
  figures.push(...(await measureQuotes(page)));
  figures.push(...(await measureCallers(page)));
  figures.push(...(await measureOfflineMode(browser, options)));
  await context.close();
  await app.close();
  return figures;
}
