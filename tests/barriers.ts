import axe from 'axe-core';
import type { Page } from 'playwright';
import { findFaintTexts } from './faint-texts.ts';

/** Each theme, on a different device. */
export const LOOKS = [
  ['phone', 'light'],
  ['tablet', 'dark'],
] as const;

/** This rule compares CSS colours, which drawings aren't painted with. `findFaintTexts` judges their texts. */
const LEAVE_OUT_DRAWINGS = `axe.configure({ rules: [{ id: 'color-contrast', selector: ':not(svg *)' }] });`;

/** Waits until nothing is fading in or on its way any more. */
export async function waitForAnimations(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const isLasting = ({ effect }: Animation) => effect?.getTiming().iterations === Infinity;
    return document.getAnimations().every((each) => each.playState !== 'running' || isLasting(each));
  });
}

/** Returns the accessibility problems of the current page, by rule and element. */
export async function findBarriers(page: Page): Promise<string[]> {
  // Elements that are still fading in have too little contrast for a moment.
  await waitForAnimations(page);
  // The script stays until the page reloads, and takes long to start.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source + LEAVE_OUT_DRAWINGS);
  const { violations }: axe.AxeResults = await page.evaluate(() =>
    Reflect.get(window, 'axe').run({ resultTypes: ['violations'] }),
  );
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  const barriers = serious.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target}`));
  const labelKeys = (await page.locator('body').innerText()).match(/\b(LBL|ERR|LNK|TPL)_\w+/g) ?? [];
  const faintTexts = await page.evaluate(findFaintTexts);
  return [
    ...barriers,
    ...labelKeys.map((key) => `no text for ${key}`),
    ...faintTexts.map((text) => `too little contrast in a drawing: ${text}`),
  ];
}

/** Loads the app with this device and theme. */
export async function wear(page: Page, [device, colorScheme]: (typeof LOOKS)[number]): Promise<void> {
  if (device === 'tablet') await page.setViewportSize({ width: 1024, height: 768 });
  await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
  await page.reload();
}
