import { expect } from 'vitest';
import { countTimers, startCounting } from './count-held.ts';
import { enter, journey, onEachDevice } from './journey.ts';
import { openScreen, SCREENS } from './screens.ts';

onEachDevice(() => {
  journey('opening screens again and again does not leak memory', { timeout: 400_000 }, async ({ page }) => {
    const readTimers = await countTimers(page);
    await enter(page, 'sally');
    const count = await startCounting(page);
    const openAll = async () => {
      for (const screen of SCREENS) await openScreen(page, screen);
      const [listeners = 0, elements = 0] = await count();
      return { listeners, elements, timers: await readTimers() };
    };
    // The first round loads much that stays, and the app keeps the last few screens for going back.
    await openAll();
    let held = await openAll();
    let growing: (keyof typeof held)[] = ['listeners', 'elements', 'timers'];
    for (let round = 0; round < 4 && growing.length; round++) {
      const before = held;
      held = await openAll();
      growing = growing.filter((kind) => held[kind] > before[kind]);
    }
    expect(growing, 'what grows with every round').toEqual([]);
  });
});
