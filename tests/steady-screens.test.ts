/*
 * Measures in each animation frame whether elements change their vertical place after they have
 * appeared. A watcher is started before the tap that opens a screen, and read when the last late
 * part has arrived. The results are gathered by screen and compared at the end, so a failure names
 * the screen and the texts that moved.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, getTitle, journey, waitForAreas } from './journey.ts';

/** Notes which of these elements move after they have appeared. Returns a function that tells them. */
async function watchPlaces(page: Page, selector: string): Promise<() => Promise<string[]>> {
  // Returns a handle, so that the set stays in the page and keeps growing while the journey goes
  // on.
  const watch = await page.evaluateHandle((watched) => {
    const places = new Map<Element, number>();
    const moved = new Set<string>();
    const look = () => {
      for (const element of document.querySelectorAll<HTMLElement>(watched)) {
        // Whole pixels, so that tiny differences in layout don't count as moves.
        const top = Math.round(element.getBoundingClientRect().top);
        const isSeen = element.offsetHeight && element.checkVisibility({ visibilityProperty: true });
        // Forgets a hidden element, so it may appear elsewhere later. For a new one, `?? top`
        // compares the place with itself. If a field was noted at 120 and is at 168 in the next
        // frame, its text is added.
        if (!isSeen) places.delete(element);
        else if ((places.get(element) ?? top) !== top) moved.add(element.textContent);
        if (isSeen) places.set(element, top);
      }
      requestAnimationFrame(look);
    };
    // The first look is taken at once, so elements that are already there have a place before the
    // journey continues.
    look();
    return moved;
  }, selector);
  return async () => {
    // The last answer still has to reach the screen.
    await page.waitForTimeout(300);
    return watch.evaluate((moved) => [...moved]);
  };
}

journey(
  'nothing moves after it has appeared, so that no finger hits something else',
  async ({ app, page }) => {
    const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
    const fields = '.field-detail';
    const moved: Record<string, string[]> = {};
    await enter(page, 'sally');
    await waitForAreas(page);

    // The server decides on the buttons of a case after its fields are visible.
    await app.fail({ path: 'actionButton/*', delay: 500 });
    await page.goto('/#Cases');
    for (const status of ['Solved', 'New']) {
      const getMoved = await watchPlaces(page, fields);
      // Starts waiting before the tap, or a quick answer could slip through.
      const answer = page.waitForResponse(/evaluateExpression/);
      await page.locator('article').filter({ hasText: status }).first().click();
      await (await answer).finished();
      // This button comes half a second late. If its space weren't kept free, the fields would
      // move now.
      await page.getByRole('button', { name: 'Hand over to Kwame' }).waitFor();
      moved[status] = await getMoved();
      await tap('Back');
    }

    // The button for its video link is above the fields.
    await page.goto('/#Meetings');
    const getMovedOfMeeting = await watchPlaces(page, fields);
    await page.getByText('Monday round of the sales team').first().click();
    await page.getByText('What closes this week').waitFor();
    moved.meeting = await getMovedOfMeeting();

    await page.goto('/#zulo_Inbox');
    const getMoved = await watchPlaces(page, `${fields}, .popup-action-panel`);
    await page.getByText('Display fridge is noisy').click();
    await getTitle(page, 'Complaints - Find somebody who helps').waitFor();
    await page.getByRole('button', { name: 'Claim' }).waitFor();
    moved.process = await getMoved();

    // With names of several lines.
    await page.goto('/#Tasks');
    const rows = page.locator('#content article:visible');
    await rows.nth(2).waitFor();
    // Starts when the rows are complete, so that loading the list isn't taken for a move.
    const getMovedRows = await watchPlaces(page, '#content article');
    await rows.nth(1).hover({ position: { x: 100, y: 20 } });
    // Keeps the button pressed until the row is selected, like a long press. The selection must
    // not shift the rows.
    await page.mouse.down();
    await page.getByText('1 selected').waitFor();
    await page.mouse.up();
    moved.list = await getMovedRows();
    expect(moved).toEqual({ Solved: [], New: [], meeting: [], process: [], list: [] });
  },
);
