import type { Locator, Page } from 'playwright';
import { expect } from 'vitest';
import { reload } from './device-store.ts';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

/** The visible dashlet; the other ones are on the page too, but hidden. */
const getDashlet = (page: Page) => page.locator('.dashlet__b:not([inert])');

/** Reports have two dashlets: the first one is only the chart. */
async function openDashlet(page: Page, dashboard: string, dashlet: string, index = 0): Promise<Locator> {
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: dashboard, exact: true }).click();
  await page.getByRole('button', { name: dashlet }).nth(index).click();
  return getDashlet(page);
}

/** The stage and the number of deals in a bar, from its tooltip. Both depend on the day. */
async function readBar(dashlet: Locator, bar: Locator): Promise<{ stage: string; count: number }> {
  await bar.hover();
  const tooltip = await dashlet.locator('.xy-tooltip').last().innerText();
  const [, stage = '', count] = /Stage\s+([^\n]+).*Count\s+(\d+)/s.exec(tooltip) ?? [];
  return { stage, count: Number(count) };
}

onEachDevice(() => {
  journey('a user opens a report from the pipeline, and then the records behind a bar', async ({ page }) => {
    await enter(page, 'sally');
    const pipeline = await openDashlet(page, 'My day', 'Pipeline');
    await expect.poll(() => pipeline.locator('.fv-funnel').innerHTML()).toMatch(/€\d/);

    const report = await openDashlet(page, 'Reports', 'Deals of this year by stage');
    const bar = report.locator('.fv-bar').nth(1);
    const { stage, count } = await readBar(report, bar);
    expect(count).toBeGreaterThan(0);
    await bar.click();
    const deals = page.locator('.filter__item-main', { hasText: stage });
    await deals.waitFor();
    const list = page.locator('article:visible');
    // Early in the year, there are more records than the list loads at once.
    const scrollToEnd = () => list.last().scrollIntoViewIfNeeded();
    await expect.poll(() => scrollToEnd().then(() => list.count())).toBe(count);
    await page.goBack();
    await getTitle(page, 'Deals of this year by stage').waitFor();
  });
});

journey('a report keeps the conditions and columns that the user has chosen', async ({ page }) => {
  const columns = () => getDashlet(page).locator('.data-table__th').allInnerTexts();
  const count = () => getDashlet(page).locator('.report-table__footer strong').innerText();
  const openTable = () => getDashlet(page).getByRole('button', { name: 'Table' }).click();
  await enter(page, 'sally');
  const report = await openDashlet(page, 'Reports', 'Value of open deals', 1);
  await report.locator('.fv-bar').first().waitFor();
  await openTable();
  await expect.poll(columns).toContain('Account');
  const all = await count();

  await report.getByRole('button', { name: 'Conditions' }).click();
  await page.getByRole('button', { name: ': First contact' }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  await openTable();
  await expect.poll(count).not.toBe(all);
  const narrowed = await count();
  await report.getByRole('button', { name: 'Choose columns' }).click();
  await page.getByRole('checkbox', { name: 'Account' }).uncheck();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(columns).not.toContain('Account');

  await reload(page);
  await openTable();
  await expect.poll(count).toBe(narrowed);
  expect(await columns()).not.toContain('Account');
});

journey('dragging the bars of a chart with a finger does not move the page', async ({ app, browser }) => {
  const context = await browser.newContext({
    baseURL: app.address,
    viewport: { width: 320, height: 700 },
    hasTouch: true,
    isMobile: true,
  });
  context.setDefaultTimeout(30_000);
  const page = await context.newPage();
  await page.goto('/');
  await enter(page, 'sally');
  const report = await openDashlet(page, 'Reports', 'New cases by week');
  const bars = report.locator('.fv-bars-wrap');
  await bars.waitFor();
  const getStart = async () => (await bars.boundingBox())?.x ?? 0;
  const start = await getStart();
  const session = await context.newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: places.map((x) => ({ x, y: 400 })) });
  await touch('touchStart', 280);
  for (const x of [270, 240, 200, 160]) await touch('touchMove', x);
  await touch('touchEnd');
  await expect.poll(getStart).toBeLessThan(start - 30);
  await getTitle(page, 'New cases by week').waitFor();
  expect(
    await page.locator('.dashlets__slider-area').evaluate((area) => area.scrollLeft % area.clientWidth),
  ).toBeLessThan(60);
  await context.close();
});
