import type { Page } from 'playwright';
import { expect } from 'vitest';
import { areas } from '../src/areas.ts';
import type { App } from '../src/framework/app.ts';
import type { AreaRow } from '../src/ui/areas/area.ts';
import { startCounting } from './count-held.ts';
import { enter, journey, onEachDevice } from './journey.ts';

journey.override('server', {
  data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }], Contacts: [] }, links: {} },
});

const SCREENS: [address: string, title: string][] = [
  ['Search', 'Global Search'],
  ['Accounts', 'Accounts'],
  ['Accounts/bakery', 'Bakery'],
  ['Accounts/bakery/edit', 'Edit Account'],
  ['Contacts/create', 'New Contact'],
  ['About', 'About'],
  ['Nonsense', 'Error'],
];

/** Areas come while nothing else happens, and bring elements that stay: their styles. */
async function waitForAreas(page: Page): Promise<void> {
  const views = Object.values<AreaRow>(areas).flatMap((row) => row.views ?? []);
  const places = views.map((view) => (typeof view === 'string' ? { baseType: view } : view));
  await page.waitForFunction((all) => (Reflect.get(window, 'app') as App).areas.hasLoaded(all), places);
}

onEachDevice(() => {
  journey('screens that are opened again and again leave nothing behind', async ({ page }) => {
    const openAll = async () => {
      for (const [address, title] of SCREENS) {
        await page.goto(`/#${address}`);
        await page.getByRole('heading', { name: title }).first().waitFor();
      }
      await page.getByRole('button', { name: 'Main menu' }).click();
      await page.keyboard.press('Escape');
    };
    await enter(page);
    await openAll();
    await waitForAreas(page);
    // The last screen of a kind may be kept until the next one takes its place.
    await openAll();
    await openAll();
    const count = await startCounting(page);
    const before = await count();
    for (let round = 0; round < 4; round++) await openAll();
    const getGrowth = async () => (await count()).map((value, index) => value - (before[index] ?? 0));
    await expect.poll(async () => Math.max(...(await getGrowth())), { timeout: 5000 }).toBeLessThanOrEqual(0);
  });
});
