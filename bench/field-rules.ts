/*
 * Runs two copies of the app in separate browser contexts, one with field rules and one without,
 * and compares how long a list and a record keep each of them busy. A third measurement needs the
 * app with rules alone: it changes a field that formulas follow, and then as many independent
 * fields as that changes in total. `makeRules` and `measureForm` must agree on the names of these
 * fields.
 */
import type { Browser, Page } from 'playwright';
import { enter } from '../tests/sign-in.ts';
import { type Figure, median } from './figures.ts';
import { bring, follow, forgetScreens, startMeter } from './measure.ts';
import { enlargeForm } from './records.ts';

const RUNS = 11;
const RULES = 10;
const FOLLOWERS = 5;

/** Changes a form whose fields depend on each other, and opens a list and records with and without field rules. */
export async function measureFieldRules(browser: Browser, options: object): Promise<Figure[]> {
  // The array waits for each app in turn, so they are opened one after the other.
  const [ruled, plain] = [await openApp(browser, options, true), await openApp(browser, options, false)];
  // Both apps are measured at the same time, so that they meet the same conditions on the machine.
  const list = await Promise.all([measureList(ruled), measureList(plain)]);
  const record = await Promise.all([measureRecord(ruled), measureRecord(plain)]);
  const [followed, set] = await measureForm(ruled);
  await Promise.all([ruled, plain].map((page) => page.context().close()));
  const compare = (what: string, [value = Number.NaN, without = Number.NaN]: number[]): Figure => ({
    what,
    value,
    unit: 'ms',
    yardstick: { what: 'without rules', value: without },
    goal: 1.5,
  });
  return [
    {
      what: `A change that ${FOLLOWERS} formulas follow`,
      value: followed,
      unit: 'ms',
      yardstick: { what: 'setting the same number of values', value: set },
      goal: 2,
    },
    compare(`Opening a list of 20 with ${RULES} rules`, list),
    compare(`Opening a record with ${RULES} rules`, record),
  ];
}

async function openApp(browser: Browser, options: object, hasRules: boolean): Promise<Page> {
  const page = await (await browser.newContext(options)).newPage();
  // An init script only applies to documents loaded after it, so this comes before `goto`.
  await page.addInitScript('console.log = () => {}');
  await enlargeForm(page, hasRules ? makeRules() : []);
  await page.goto('/');
  await enter(page);
  return page;
}

function makeRules(): object[] {
  // Five rules aim at each of the two fields, and each compares the industry with its own index.
  // The rule with index 3 is about `phone_office`, and its formula is false only for the industry
  // "3".
  const shown = Array.from({ length: RULES }, (_, index) => ({
    hooks: ['view'],
    trigger: 'true',
    triggerFields: ['industry'],
    onload: true,
    actions: [
      {
        action: 'SetVisibility',
        params: {
          target: index % 2 ? 'phone_office' : 'website',
          value: `not(equal($industry, "${index}"))`,
        },
      },
    ],
  }));
  // All of these follow `extra_40_c` and set one field each, from `extra_41_c` to `extra_45_c`. No
  // rule is triggered by those, so a change goes one step and no further. With a name filled in,
  // the text "run 3" becomes "run 32" in the field of index 2.
  const followers = Array.from({ length: FOLLOWERS }, (_, index) => ({
    hooks: ['edit'],
    trigger: 'true',
    triggerFields: ['extra_40_c'],
    actions: [
      {
        action: 'SetValue',
        params: {
          target: `extra_${41 + index}_c`,
          value: `concat($extra_40_c, ifElse(equal($name, ""), "a", "${index}"))`,
        },
      },
    ],
  }));
  return [...shown, ...followers];
}

async function measureList(page: Page): Promise<number> {
  const measure = await startMeter(page);
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await forgetScreens(page);
    times.push(await measure(() => bring(page, 'article', 20, () => follow(page, '#Accounts'))));
  }
  return median(times);
}

async function measureRecord(page: Page): Promise<number> {
  const measure = await startMeter(page);
  const times: number[] = [];
  // Each run opens a different record, from account-20 to account-30, so none is still there from
  // an earlier run.
  for (let number = 20; number < 20 + RUNS; number++) {
    const open = () =>
      bring(page, '.record-summary__fields', 1, () => follow(page, `#Accounts/account-${number}`));
    times.push(await measure(open));
  }
  return median(times);
}

/** Changes one field that others depend on, and for comparison as many fields as that changes. */
async function measureForm(page: Page): Promise<[followed: number, set: number]> {
  await bring(page, '.view__edit', 1, () => follow(page, '#Accounts/account-1/edit'));
  // Six fields, `extra_50_c` to `extra_55_c`: as many as the changed field and its five followers.
  // No rule made here uses them.
  const alone = Array.from({ length: 1 + FOLLOWERS }, (_, index) => `extra_${50 + index}_c`);
  const followed: number[] = [];
  const set: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    // The text differs in each run, so that the followers get new values each time.
    followed.push(await page.evaluate(change, { names: ['extra_40_c'], text: `run ${run}` }));
    set.push(await page.evaluate(change, { names: alone, text: `run ${run}` }));
  }
  return [median(followed), median(set)];
}

/** Runs in the page: enters a text into some fields, and returns how long that takes. */
function change({ names, text }: { names: string[]; text: string }): number {
  const before = performance.now();
  for (const name of names) {
    const input = document.querySelector<HTMLInputElement>(`input[name=${name}]`);
    if (!input) throw new Error(`There is no field ${name}`);
    input.value = text;
    // Setting `value` from a script fires no event. It has to bubble to reach listeners on the
    // elements around the field.
    input.dispatchEvent(new Event('change', { bubbles: true }));
  }
  // Listeners run before `dispatchEvent` returns, so their direct work is included, but not what
  // they put off until later.
  return performance.now() - before;
}
