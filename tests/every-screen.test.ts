import type { Page } from 'playwright';
import { expect } from 'vitest';
import { findBarriers, LOOKS, wear } from './barriers.ts';
import { enter, journey } from './journey.ts';
import { openScreen, SCREENS } from './screens.ts';

journey.for(LOOKS)(
  'every kind of screen is accessible, drawn once and has whole icons on a %s in the %s theme',
  async (look, { page }) => {
    await wear(page, look);
    await enter(page, 'sally');
    const barriers: string[] = [];
    for (const screen of SCREENS) {
      await openScreen(page, screen);
      const found = [
        ...(await findBarriers(page)),
        ...(await findExtraParts(page)),
        ...(await findBrokenIcons(page)),
      ];
      barriers.push(...found.map((barrier) => `${screen.flat()}: ${barrier}`));
    }
    expect(barriers).toEqual([]);
  },
);

/** Finds what a screen contains besides its header and its view. */
function findExtraParts(page: Page): Promise<string[]> {
  return page
    .locator('.layout__def:visible > :not(.box__header) ~ :not(.box__header)')
    .evaluateAll((parts) => parts.map(({ className }) => `beside the view: ${className}`));
}

/** Finds icons that aren't square, and so show less of the sheet of glyphs than their own, or more. */
function findBrokenIcons(page: Page): Promise<string[]> {
  return page.locator('.icon:visible, .qicon:visible').evaluateAll((icons) => {
    const isSquare = (icon: Element) => {
      const { width, height, paddingLeft, paddingTop } = getComputedStyle(icon);
      return (
        parseFloat(width) - 2 * parseFloat(paddingLeft) === parseFloat(height) - 2 * parseFloat(paddingTop)
      );
    };
    // A list can just have replaced its rows.
    const present = icons.filter((icon) => icon.isConnected);
    return present.filter((icon) => !isSquare(icon)).map(({ className }) => `not square: ${className}`);
  });
}
