import type { Browser, Page } from 'playwright';
import { enter } from '../tests/sign-in.ts';
import { type Figure, median } from './figures.ts';
import { startRepeatedly } from './start.ts';

const MODULES = 150;
const FIELDS = 150;
const SLOWDOWN = 4;

/** Starts the app on a slow phone, with the metadata of a company's server and with that of the sample server. */
export async function measureLargeMetadata(browser: Browser, options: object): Promise<Figure[]> {
  const times: number[] = [];
  for (const isLarge of [true, false]) {
    const page = await (await browser.newContext(options)).newPage();
    page.context().setDefaultTimeout(120_000);
    await page.addInitScript('console.log = () => {}');
    if (isLarge) await enlargeMetadata(page);
    await page.goto('/');
    await enter(page);
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    const starts = await startRepeatedly(page);
    times.push(median(starts.map(({ shown = Number.NaN }) => shown)));
    await page.context().close();
  }
  const [value = Number.NaN, yardstick = Number.NaN] = times;
  return [
    {
      what: `A slow phone's start with ${MODULES} modules of ${FIELDS} fields`,
      value,
      unit: 'ms',
      yardstick: { what: "with the sample server's", value: yardstick },
      goal: 1.3,
    },
  ];
}

/** Adds custom modules, each a copy of the accounts module with its own fields. */
async function enlargeMetadata(page: Page): Promise<void> {
  await page.route('**/metadata?*', async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    const { fields, ...pattern } = json.modules.Accounts;
    for (let number = Object.keys(json.modules).length; number < MODULES; number++) {
      const own = { ...fields };
      for (let index = Object.keys(own).length; index < FIELDS; index++) {
        const name = `own_${index}_c`;
        own[name] = {
          name,
          type: 'varchar',
          vname: `LBL_OWN_${index}`,
          len: 255,
          audited: false,
          massupdate: true,
        };
      }
      json.modules[`own_Module${number}`] = { ...pattern, fields: own };
    }
    await route.fulfill({ response, json });
  });
}
