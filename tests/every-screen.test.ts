/*
 * Opens one screen after another and gathers what is wrong with it as texts that start with the
 * screen's name. The lists are compared with an empty one only after the last screen, so a single
 * run reports the findings of all of them. The first journey combines four searches for each look,
 * while the second repeats only the one for cut parts, under the hardest conditions: long data, a
 * small window and the largest letters.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { findBarriers, LOOKS, waitForAnimations, wear } from './barriers.ts';
import { findCutParts } from './cut-parts.ts';
import { inGerman } from './in-german.ts';
import { enter, journey } from './journey.ts';
import { createLongData } from './long-data.ts';
import { openScreen, SCREENS } from './screens.ts';

journey.for(LOOKS)(
  'every kind of screen is accessible, drawn once, and has whole icons and texts on a %s in the %s theme',
  async (look, { page }) => {
    await wear(page, look);
    await enter(page, 'sally');
    const barriers: string[] = [];
    for (const screen of SCREENS) {
      await openScreen(page, screen);
      // findCutParts is handed to evaluate and so runs inside the page, while the other three get
      // the page object and work from outside.
      const found = [
        ...(await findBarriers(page)),
        ...(await findExtraParts(page)),
        ...(await findBrokenIcons(page)),
        ...(await page.evaluate(findCutParts)),
      ];
      barriers.push(...found.map((barrier) => `${screen.flat()}: ${barrier}`));
    }
    expect(barriers).toEqual([]);
  },
);

describe('with long names and large amounts', () => {
  journey.override({ server: { data: createLongData() } });

  journey.for([
    { orientation: 'portrait', width: 320, height: 568 },
    { orientation: 'landscape', width: 568, height: 320 },
  ])(
    'a small phone in $orientation shows every screen whole in the largest letters, in German',
    async ({ width, height }, { page }) => {
      await page.setViewportSize({ width, height });
      await page.emulateMedia({ reducedMotion: 'reduce' });
      await enter(page, 'sally');
      await page.goto('/#Settings');
      await page.getByLabel('Font Size').selectOption('extra_huge');
      await page.getByLabel('Language').selectOption('Deutsch');
      await page.getByRole('button', { name: 'Save' }).click();
      // The German name of the menu button shows that the new language is in force. Before that,
      // the screens couldn't be found by their German labels.
      await page.getByRole('button', { name: 'Hauptmenü' }).waitFor();
      const cut: string[] = [];
      for (const screen of SCREENS) {
        await openScreen(page, screen, inGerman);
        await waitForAnimations(page);
        cut.push(...(await page.evaluate(findCutParts)).map((part) => `${screen.flat()}: ${part}`));
      }
      expect(cut).toEqual([]);
    },
  );
});

/** Finds what a screen contains besides its header and its view. */
function findExtraParts(page: Page): Promise<string[]> {
  // Matches a visible part only if a sibling that isn't a header stands before it. In the order
  // header, view, bar, the view has just the header before it and passes, and the bar is reported.
  return page
    .locator('.layout__def:visible > :not(.box__header) ~ :not(.box__header)')
    .evaluateAll((parts) => parts.map(({ className }) => `beside the view: ${className}`));
}

/** Finds icons that aren't square, and so show less of the sheet of glyphs than their own, or more. */
function findBrokenIcons(page: Page): Promise<string[]> {
  return page.locator('.icon:visible, .qicon:visible').evaluateAll((icons) => {
    const isSquare = (icon: Element) => {
      const { width, height, paddingLeft, paddingTop } = getComputedStyle(icon);
      // Compares the sizes without their padding: 24 wide with a padding of 2 on each side equals
      // 20 high with none.
      return (
        parseFloat(width) - 2 * parseFloat(paddingLeft) === parseFloat(height) - 2 * parseFloat(paddingTop)
      );
    };
    // A list can just have replaced its rows.
    const present = icons.filter((icon) => icon.isConnected);
    // An icon that has left the page has no computed sizes. They would parse to NaN, which equals
    // nothing, and the icon would be reported.
    return present.filter((icon) => !isSquare(icon)).map(({ className }) => `not square: ${className}`);
  });
}
