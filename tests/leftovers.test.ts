import { zip } from 'lodash-es';
import { expect } from 'vitest';
import { countTimers, startCounting } from './count-held.ts';
import { enter, journey, onEachDevice } from './journey.ts';
import { openScreen, SCREENS } from './screens.ts';

onEachDevice(() => {
  journey('screens that are opened again and again leave nothing behind', async ({ page }) => {
    const readTimers = await countTimers(page);
    await enter(page, 'sally');
    const count = await startCounting(page);
    const rounds: number[][] = [];
    for (let round = 0; round < 4; round++) {
      for (const screen of SCREENS) await openScreen(page, screen);
      rounds.push([...(await count()), await readTimers()]);
    }
    // Much comes once and stays, and a few screens are kept. What is left behind grows with every round.
    const isGrowing = zip(...rounds).map((held) =>
      held.slice(1).every((value, index) => Number(value) > Number(held[index])),
    );
    expect(isGrowing, `listeners, elements and timers: ${rounds.join(' / ')}`).not.toContain(true);
  });
});
