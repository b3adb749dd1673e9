import type { Page } from 'playwright';
import { areas } from '../src/areas.ts';
import type { App } from '../src/framework/app.ts';
import type { AreaRow } from '../src/ui/areas/area.ts';

/**
 * Waits until the code of all screens is loaded. The app loads it when idle, and can't open them offline without it.
 */
export async function waitForAreas(page: Page): Promise<void> {
  const views = Object.values<AreaRow>(areas).flatMap((row) => row.views ?? []);
  const places = views.map((view) => (typeof view === 'string' ? { baseType: view } : view));
  await page.waitForFunction((all) => (Reflect.get(window, 'app') as App).areas.hasLoaded(all), places);
}
