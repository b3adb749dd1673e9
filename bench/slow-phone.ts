import type { Page } from 'playwright';
import { startApp } from '../build/start-app.ts';
import { enter } from '../tests/sign-in.ts';
import { type Figure, median } from './figures.ts';
import { bring, expectSoon, follow, forgetScreens } from './measure.ts';
import { enlargeMetadata, FIELDS, MODULES } from './metadata.ts';
import { measureWithFiles } from './phone-browser.ts';
import { startRepeatedly } from './start.ts';

const RUNS = 5;
/** Milliseconds after a screen has opened. */
const REST = 500;
/** A cheap phone computes at a quarter of the speed. */
const SLOWDOWN = 4;
/** Milliseconds below which users don't notice a delay, and the limit for a start. */
const INSTANT = 100;
const QUICK_START = 700;
/** Milliseconds that the fixed calculation takes with this slowdown while the machine has nothing else to do. */
const QUIET_CALCULATION = 40;

const RECORD = '#Accounts/account-1';
const FORM = `${RECORD}/edit`;
const TO_RECORD: Step = [RECORD, '.record-summary__fields'];
const TO_FORM: Step = [FORM, '.view__edit .field--name input'];

/** An address, and an element that shows that its screen is open. */
type Step = [address: string, shows: string];

/** A screen, the address or button that opens it, and the first content that the user looks for. */
interface Screen {
  what: string;
  /** Opens the screen on which the user taps. */
  way?: Step[];
  address?: string;
  tap?: string;
  shows: string;
}

const screens: Screen[] = [
  { what: 'Calendar', address: '#Calendar', shows: '.calendar-activity-bar' },
  {
    what: 'Saving a form',
    way: [TO_RECORD, TO_FORM],
    tap: '.header__btn--save',
    shows: 'body:not(:has(.view__edit))',
  },
  {
    what: 'Process',
    way: [['#zulo_Inbox', '.layout__zulo_Inbox article']],
    tap: '.layout__zulo_Inbox article .list-item__title',
    shows: '.record-summary__fields',
  },
  { what: 'Record', address: RECORD, shows: '.record-summary__fields' },
  { what: 'Quote', address: '#Quotes/quote-1', shows: '.record-summary__fields' },
  { what: 'List', address: '#Accounts', shows: 'article' },
  { what: 'Mail', address: '#Emails/email-1', shows: '.record-summary__fields' },
  { what: 'Related tab', way: [TO_RECORD], tap: '.tab:nth-child(2)', shows: '.related-item__link' },
  { what: 'Form', address: FORM, shows: '.view__edit .field--name input' },
  { what: 'Picker', way: [TO_RECORD, TO_FORM], tap: '.field--relate .field__pick', shows: 'article' },
  {
    what: 'Filters',
    way: [['#Accounts', 'article']],
    tap: '.filter__item-main .chip',
    shows: '.dropdown__filter li',
  },
  {
    what: 'Dashboard',
    tap: '.menu-item__link[href^="#Dashboards"]',
    shows: '.dashlet__item',
  },
  { what: 'Settings', address: '#Settings', shows: '.settings__switch' },
  { what: 'Offline', address: '#Offline', shows: '.offline-row' },
];

/**
 * Measures from the tap to the first content, on a phone with a slow processor and with offline mode on. The machine may
 * be twice as fast in one minute as in another, so each time is scaled by that of a fixed calculation beside it.
 */
export async function measureSlowPhone(options: object): Promise<Figure[]> {
  const app = await startApp();
  const phone = { ...options, baseURL: app.address };
  const { figures, start } = await measureWithFiles(phone, async (page) => {
    await signInOnce(page);
    // Don't measure code that only loads on the first visit.
    for (const screen of screens) await openScreen(page, screen);
    await slowDown(page);
    return { figures: await measureScreens(page), start: await measureStart(page) };
  });
  const companyStart = await measureWithFiles(phone, async (page) => {
    await enlargeMetadata(page);
    await signInOnce(page);
    await slowDown(page);
    return measureStart(page);
  });
  await app.close();
  return [
    { what: 'Start with a stored sign-in', value: start.shown, unit: 'ms', goal: QUICK_START },
    // A phone's own database answers in a few milliseconds.
    { what: "Of that, waiting for the stand-in phone's database", value: start.waited, unit: 'ms' },
    {
      what: `The same with ${MODULES} modules of ${FIELDS} fields`,
      value: companyStart.shown,
      unit: 'ms',
      yardstick: { what: "with the sample server's", value: start.shown },
      goal: 1.3,
    },
    ...figures,
  ];
}

async function measureScreens(page: Page): Promise<Figure[]> {
  const figures: Figure[] = [];
  for (const screen of screens) {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const time = await openScreen(page, screen);
      times.push(time * (await measurePace(page)));
    }
    figures.push({ what: screen.what, value: median(times), unit: 'ms', goal: INSTANT });
  }
  return figures;
}

async function signInOnce(page: Page): Promise<void> {
  page.context().setDefaultTimeout(120_000);
  await page.addInitScript('console.log = () => {}');
  await page.goto('/');
  await enter(page, 'sally');
}

async function slowDown(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
}

async function measureStart(page: Page): Promise<{ shown: number; waited: number }> {
  const paces: number[] = [];
  const starts = await startRepeatedly(page, async () => {
    await page.waitForTimeout(REST);
    paces.push(await measurePace(page));
  });
  const scale = (times: number[]) => median(times.map((time, index) => time * (paces[index] ?? Number.NaN)));
  return {
    shown: scale(starts.map(({ shown = Number.NaN }) => shown)),
    waited: scale(starts.map(({ waited }) => waited)),
  };
}

/** Returns how fast the machine is at the moment: 1 if nothing else runs, and 0.5 if everything takes twice as long. */
async function measurePace(page: Page): Promise<number> {
  return QUIET_CALCULATION / (await page.evaluate(calculate));
}

/** Runs in the page. */
function calculate(): number {
  const start = performance.now();
  const rows = Array.from({ length: 5000 }, (_, index) => ({ name: `${(index * 7919) % 5000}`, index }));
  for (let round = 0; round < 5; round++) {
    const copy: typeof rows = JSON.parse(JSON.stringify(rows));
    copy.sort((a, b) => (a.name < b.name ? -1 : 1));
  }
  return performance.now() - start;
}

async function openScreen(page: Page, screen: Screen): Promise<number> {
  await forgetScreens(page);
  for (const [address, shows] of screen.way ?? []) await bring(page, shows, 1, () => follow(page, address));
  const time = await expectSoon(page, screen.shows, page.evaluate(openUntilPainted, screen));
  // Wait for updates from the server, so that they don't delay the next screen.
  await page.waitForTimeout(REST);
  return time;
}

/** Runs in the page. */
function openUntilPainted({ address, tap, shows }: Screen): Promise<number> {
  return new Promise((resolve) => {
    const start = performance.now();
    const observer = new MutationObserver(() => {
      if (!document.querySelector(shows)) return;
      observer.disconnect();
      // The next frame shows the content, and in the task after it the page can react to a touch.
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
    });
    observer.observe(document.body, { childList: true, subtree: true });
    if (address) location.hash = address;
    else document.querySelector<HTMLElement>(tap ?? '')?.click();
  });
}
