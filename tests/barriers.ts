import axe from 'axe-core';
import type { Page } from 'playwright';

/** Each theme, on a different device. */
export const LOOKS = [
  ['phone', 'light'],
  ['tablet', 'dark'],
] as const;

/** Returns the accessibility problems of the current page, by rule and element. */
export async function findBarriers(page: Page): Promise<string[]> {
  // Elements that are still fading in have too little contrast for a moment.
  await page.waitForFunction(() => {
    const isLasting = ({ effect }: Animation) => effect?.getTiming().iterations === Infinity;
    return document.getAnimations().every((each) => each.playState !== 'running' || isLasting(each));
  });
  // The script stays until the page reloads, and takes long to start.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const { violations }: axe.AxeResults = await page.evaluate(() =>
    Reflect.get(window, 'axe').run({ resultTypes: ['violations'] }),
  );
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  const barriers = serious.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target}`));
  const labelKeys = (await page.locator('body').innerText()).match(/\b(LBL|ERR|LNK|TPL)_\w+/g) ?? [];
  return [...barriers, ...labelKeys.map((key) => `no text for ${key}`)];
}

/** Loads the app with this device and theme. */
export async function wear(page: Page, [device, colorScheme]: (typeof LOOKS)[number]): Promise<void> {
  if (device === 'tablet') await page.setViewportSize({ width: 1024, height: 768 });
  await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
  await page.reload();
}
