import { expect } from 'vitest';
import { findBarriers, LOOKS, wear } from './barriers.ts';
import { enter, journey } from './journey.ts';
import { openScreen, SCREENS } from './screens.ts';

journey.for(LOOKS)('every kind of screen is accessible on a %s in the %s theme', async (look, { page }) => {
  await wear(page, look);
  await enter(page, 'sally');
  const barriers: string[] = [];
  for (const screen of SCREENS) {
    await openScreen(page, screen);
    barriers.push(...(await findBarriers(page)).map((barrier) => `${screen.flat()}: ${barrier}`));
  }
  expect(barriers).toEqual([]);
});
