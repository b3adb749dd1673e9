/*
 * Draws pie charts on a real page and checks them by their SVG outlines, visible texts and
 * callbacks. The cases share one small data set of 5, 0 and 15, which makes the expected angles
 * and percentages easy to work out. The chart writes totals and disabled flags back into the data
 * it is given, so a case that checks these keeps its own reference to that object.
 */
import { describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { ChartData } from '../base/chart-data';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';

/**
 * Returns new objects for each call, because drawing and legend clicks change them.
 */
const getDeals = (): ChartData => ({
  properties: { title: 'Deals', yDataType: 'currency' },
  data: [
    { key: 'Lost', value: 5 },
    { key: 'None', value: 0 },
    { key: 'Won', value: 15 },
  ],
});

/** Returns the angles of the visible slices in degrees. Each outline starts on its outer edge and follows it. */
function getAngles(element: SVGSVGElement): number[] {
  return Array.from(element.querySelectorAll('.fv-base'), (slice) => {
    // Captures the first point of the outer arc and the end point of that arc, skipping the five
    // arc parameters in between.
    const outline = /^M([^,]+),([^A]+)A(?:[^,]+,){5}([^,]+),([^L]+)/.exec(slice.getAttribute('d') ?? '');
    const [, fromX, fromY, toX, toY] = outline?.map(Number) ?? [];
    // SVG's y axis points down, so negating y makes 0 degrees the top and lets angles grow
    // clockwise: (r, 0) gives 90.
    const getAngle = (x = 0, y = 0) => (Math.atan2(x, -y) * 180) / Math.PI;
    // A slice that ends at the top has an end angle near 0: 0 - 90 + 360 gives 270.
    return Math.round((getAngle(toX, toY) - getAngle(fromX, fromY) + 360) % 360);
  });
}

it.each([
  ['usual', fravel.charts.pieChart()],
  ['given', fravel.charts.pieChart().getValue(({ value }) => value)],
])('draws slices in proportion to their %s values, and lists all series', (_which, chart) => {
  const data = getDeals();
  const element = drawOnPage(chart, data);
  expect(getAngles(element)).toEqual([90, 270]);
  expect(getTexts(element, '.fv-legend-wrap [role=button] text')).toEqual(['Lost', 'None', 'Won']);
  // The total is 5 + 0 + 15, while the count leaves out the series without an amount.
  expect(data.properties).toMatchObject({ total: 20, count: 2 });
});

it('shows the share of the slice under the pointer', async () => {
  const element = drawOnPage(fravel.charts.pieChart(), getDeals());
  const slice = element.querySelector('.fv-slice');
  if (slice) await userEvent.hover(slice);
  // The slice holds 5 of 20, which is 25%. The tooltip is looked up in the document, not in the
  // chart's element.
  expect(getTexts(document, '.xy-tooltip p, .xy-tooltip strong')).toEqual(['Lost', 'Amount$5', 'Percent25%']);
  if (slice) await userEvent.unhover(slice);
  expect(document.querySelector('.xy-tooltip')).toBeNull();
});

describe('the legend', () => {
  it('toggles a series, and shows all when none is left', async () => {
    const data = getDeals();
    const chart = fravel.charts.pieChart();
    const tellState = vi.fn();
    chart.dispatch.on('stateChange', tellState);
    const element = drawOnPage(chart, data);
    const press = async (name: string) => {
      const entry = [...element.querySelectorAll('[role=button]')].find((each) => each.textContent === name);
      if (entry) await userEvent.click(entry);
      // The flags are read from the caller's data, where a missing one counts as not disabled.
      return data.data?.map(({ disabled }) => Boolean(disabled));
    };
    expect(await press('Lost')).toEqual([true, true, false]);
    // A full circle starts and ends at the same point, so the number of slices is checked instead
    // of an angle.
    expect(getAngles(element)).toHaveLength(1);
    expect(tellState).toHaveBeenLastCalledWith({ disabled: [true, true, false] });
    // The series without an amount stays off.
    expect(await press('Won')).toEqual([false, true, false]);
    expect(getAngles(element)).toEqual([90, 270]);
  });

  it('collapses into a link when it is long', async () => {
    const data = Array.from({ length: 20 }, (_, index) => ({ key: `Product ${index}`, value: 1 }));
    const element = drawOnPage(fravel.charts.pieChart(), { data });
    const link = element.querySelector<SVGElement>('.fv-legend-wrap .fv-menu-link');
    const mask = element.querySelector<SVGElement>('.fv-legend-wrap .fv-menu-mask');
    expect([link?.textContent, mask?.style.visibility]).toEqual(['Show legend', 'hidden']);
    link?.focus();
    await userEvent.keyboard('{Enter}');
    expect([link?.textContent, mask?.style.visibility]).toEqual(['Hide legend', 'visible']);
    // The event has to bubble so that listeners further up can close the legend.
    element.querySelector('.fv-base')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    expect(mask?.style.visibility).toBe('hidden');
  });
});

it('reports which slice was clicked', async () => {
  const tell = vi.fn();
  const chart = fravel.charts.pieChart().seriesClick(tell);
  const element = drawOnPage(chart, getDeals());
  const slices = element.querySelectorAll('.fv-slice');
  if (slices[1]) await userEvent.click(slices[1]);
  // The zero series has no slice, so the second slice is the third series and keeps index 2.
  const won = expect.objectContaining({ key: 'Won', value: 15, seriesIndex: 2 });
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.any(Array), won, chart, undefined);
});

it('shows a message when there is nothing to draw or not enough space', () => {
  const chart = fravel.charts.pieChart();
  const element = drawOnPage(chart, { data: [] }, { width: 300, height: 300 });
  const message = element.querySelector('text');
  expect(message?.textContent).toBe('No Data Available.');
  expect([message?.getAttribute('x'), message?.getAttribute('y')]).toEqual(['150', '150']);
  const low = drawOnPage(fravel.charts.pieChart(), getDeals(), { height: 120 });
  expect(low.textContent).toBe('The chart cannot be displayed due to its configuration.');
});
