import type { Page } from 'playwright';
import type { App } from '../src/framework/app.ts';

/**
 * Waits until the code of all screens is loaded. The app can't open them offline without it. It loads one after another
 * whenever it is idle, which takes a busy machine longer than any single step.
 */
export async function waitForAreas(page: Page): Promise<void> {
  const hasAll = () => (Reflect.get(window, 'app') as App).areas.hasLoaded();
  await page.waitForFunction(hasAll, undefined, { timeout: 120_000 });
}
