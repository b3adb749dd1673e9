/*
 * Times the opening of account records and the keys typed into their edit form, and compares what
 * the page holds after 15 and after 50 openings. One list of ids feeds the timed openings, the
 * further ones and the form, so the order of the slices matters. The exported enlargeForm works
 * apart from this: it rewrites the metadata on its way to the page, so it has to be set up before
 * the app requests them.
 */
import type { Page } from 'playwright';
import { signInAt } from '../server/test-client.ts';
import { startCounting } from '../tests/count-held.ts';
import { type Figure, median } from './figures.ts';
import { bring, copyByHand, discardForm, follow, startMeter } from './measure.ts';

const RUNS = 11;
/**
 * The title of the typing figure quotes this number, and enlargeForm fills the form up to it.
 */
const FIELDS = 60;

/** Opens records one after the other, and types into the form of a large one. */
export async function measureRecords(page: Page): Promise<Figure[]> {
  const user = await signInAt(new URL(page.url()).origin, 'max');
  const ids = await user.ids('GET Accounts', { max_num: 50 });
  const open = (id: string) =>
    bring(page, '.record-summary__fields', 1, () => follow(page, `#Accounts/${id}`));

  const measure = await startMeter(page);
  const opened: number[] = [];
  const copied: number[] = [];
  for (const id of ids.slice(0, RUNS)) {
    opened.push(await measure(() => open(id)));
    // Copies the fields of the record that was just opened, so both times belong to the same
    // content.
    copied.push(await measure(() => copyByHand(page, '.record-summary__fields')));
  }

  const count = await startCounting(page);
  // Four more after the eleven timed ones make 15 openings before the first count.
  for (const id of ids.slice(RUNS, 15)) await open(id);
  const early = await count();
  // The app keeps the last screens open. Let them be those of the same records, because records need different amounts
  // of memory.
  for (const id of [...ids.slice(15, 40), ...ids.slice(5, 15)]) await open(id);
  // By now there were 25 further records and 10 repeated ones, so 15 + 35 = 50 openings.
  const late = await count();

  await bring(page, '.view__edit', 1, () => follow(page, `#Accounts/${ids[0]}/edit`));
  const keys = await typeInto(page, 'Task');
  const scripts = await typeInto(page, 'Script');
  await discardForm(page);
  const bare = await page.context().newPage();
  // The input has the same name as the one in the app's form, because typeInto looks it up by that
  // name.
  await bare.setContent('<input name="name">');
  const bareKeys = await typeInto(bare, 'Task');
  await bare.close();

  return [
    {
      what: 'Opening a record',
      value: median(opened),
      unit: 'ms',
      yardstick: { what: 'the same fields by plain DOM code', value: median(copied) },
      goal: 6,
    },
    {
      what: `A key in a form of ${FIELDS} fields`,
      value: median(keys),
      unit: 'ms',
      yardstick: { what: 'in a bare input', value: median(bareKeys) },
    },
    { what: 'Most script for one of them', value: Math.max(...scripts), unit: 'ms', goal: 16 },
    ...['Listeners', 'Elements'].map((what, index) => ({
      what: `${what} after 50 records`,
      value: late[index] ?? Number.NaN,
      yardstick: { what: 'after 15', value: early[index] ?? Number.NaN },
      goal: 1.01,
    })),
  ];
}

/** Milliseconds for each key press. */
async function typeInto(page: Page, part: 'Task' | 'Script'): Promise<number[]> {
  const measure = await startMeter(page, part);
  await page.locator('input[name=name]').focus();
  const times: number[] = [];
  for (const key of 'one by one, quickly') {
    times.push(
      await measure(async () => {
        await page.keyboard.press(key === ' ' ? 'Space' : key);
        // The wait is part of the measured action, so that work which the app puts off for a
        // moment after the key still counts.
        await page.waitForTimeout(100);
      }),
    );
  }
  return times;
}

/** Gives the accounts form as many fields as on a heavily customized server, and rules for them. */
export async function enlargeForm(page: Page, rules: object[] = []): Promise<void> {
  await page.route('**/metadata?*', async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    const { fields, views, dependencies } = json.modules.Accounts;
    dependencies.push(...rules);
    const [panel] = views.edit.meta.panels;
    // The length serves as both limit and name: a panel of 12 fields gets extra_12_c to
    // extra_59_c. A panel that already has 60 or more stays as it is. Each name needs its
    // definition in fields as well as its place in the panel.
    while (panel.fields.length < FIELDS) {
      const name = `extra_${panel.fields.length}_c`;
      fields[name] = { name, type: 'varchar', vname: name };
      panel.fields.push(name);
    }
    await route.fulfill({ response, json });
  });
}
