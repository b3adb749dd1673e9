import type { Locator, Page } from 'playwright';
import { expect } from 'vitest';
import { journey } from './journey.ts';

/** Drags with a finger, through the browser's touch events. */
async function dragByTouch(page: Page, from: { x: number; y: number }, way: number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: from.y }],
    });
  await touch('touchStart', from.x);
  for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', from.x + part * way);
  await touch('touchEnd');
}

async function dragByMouse(page: Page, from: { x: number; y: number }, way: number): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(from.x + way, from.y, { steps: 4 });
  await page.mouse.up();
}

journey.for(['mouse', 'touch'] as const)('charts react to a %s', async (pointer, { app, browser }) => {
  const isTouch = pointer === 'touch';
  const viewport = { width: 390, height: 4000 };
  const touchScreen = { hasTouch: isTouch, isMobile: isTouch };
  const context = await browser.newContext({ baseURL: app.address, viewport, ...touchScreen });
  const page = await context.newPage();
  const press = (target: Locator) => (isTouch ? target.tap() : target.click());
  await page.goto('/gallery');
  const chart = page.locator('section', { has: page.getByRole('heading', { name: 'Stacked bars' }) });
  const bars = chart.locator('.fv-bar');
  // The app itself detects a long press, and tells the chart with this event.
  if (isTouch) await bars.first().dispatchEvent('mouseover', { clientX: 100, clientY: 100 });
  else await bars.first().hover();
  expect(await chart.locator('.xy-tooltip').innerText()).toMatch(/Quarter\s+Q1 2022\s+Source\s+Web Site/);
  await press(chart.getByRole('button', { name: 'Campaign' }));
  expect(await bars.count()).toBe(10);
  await press(chart.getByRole('button', { name: 'Campaign' }));
  expect(await bars.count()).toBe(15);

  // Side by side, the bars need more space than a phone has.
  await press(chart.getByRole('button', { name: 'Grouped' }));
  const box = await chart.locator('.fv-scroll-target').boundingBox();
  const middle = { x: 200, y: (box?.y ?? 0) + 60 };
  const getStart = async () => (await chart.locator('.fv-bars-wrap').boundingBox())?.x ?? 0;
  const before = await getStart();
  await (isTouch ? dragByTouch : dragByMouse)(page, middle, -100);
  expect(before - (await getStart())).toBeGreaterThan(80);

  const readDrawings = () =>
    page.evaluate(() => {
      const drawings = Array.from(document.querySelectorAll('svg'), ({ outerHTML }) => outerHTML);
      return drawings.join('\n').replaceAll(' hover', '');
    });
  const upright = await readDrawings();
  await page.setViewportSize({ ...viewport, width: 320 });
  await expect.poll(async () => (await readDrawings()) === upright).toBe(false);
  await page.setViewportSize(viewport);
  await expect.poll(async () => (await readDrawings()) === upright).toBe(true);
  await context.close();
});
