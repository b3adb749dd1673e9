import type { Page } from 'playwright';
import type { App } from '../src/framework/app.ts';

/**
 * Waits until the code of all screens is loaded. The app loads it when idle, and can't open them offline without it.
 */
export async function waitForAreas(page: Page): Promise<void> {
  await page.waitForFunction(() => (Reflect.get(window, 'app') as App).areas.hasLoaded());
}
