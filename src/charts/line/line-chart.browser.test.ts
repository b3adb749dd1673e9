/*
 * Draws line charts in a real page and checks paths, points, label positions, tooltips and events
 * as a user would meet them. The first helper turns rows of counts into chart data, and the others
 * read the line's path and wait for the areas that answer to the pointer. Those areas appear some
 * time after the drawing, so tests that use the pointer have to wait for them.
 */
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { ChartData } from '../base/chart-data';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';

/**
 * Each row becomes a series, and the first row decides how many groups there are. The x positions
 * count from 1, so the first count belongs to "Week 1".
 */
const getVisits = (...rows: unknown[][]): ChartData => ({
  properties: { groups: rows[0]?.map((_count, index) => ({ label: `Week ${index + 1}` })) },
  data: rows.map((counts, index) => ({
    key: `Team ${index + 1}`,
    values: counts.map((y, group) => ({ x: group + 1, y })),
  })),
});

/** Counts the segments in the line of the first series. */
const countParts = (element: SVGSVGElement) =>
  element.querySelector('path.fv-line')?.getAttribute('d')?.split('M').slice(1).length;

/**
 * waitFor tries again as long as the callback throws, so the error is the signal to keep waiting,
 * up to 10 seconds.
 */
const findPointArea = (element: SVGSVGElement, index: number) =>
  vi.waitFor(() => {
    const area = element.querySelector(`.fv-path-${index}`);
    if (!area) throw new Error('Nothing answers to the pointer yet');
    return area;
  }, 10_000);

it('draws a line through the points, even if they add up to 0, with a gap for a missing one', () => {
  // 4 - 2 + 3 - 5 = 0, so a check for data based on the sum would wrongly find nothing to draw.
  expect(countParts(drawOnPage(fravel.charts.lineChart(), getVisits([4, -2, 3, -5])))).toBe(1);
  // Both null and NaN count as missing. Next to each other they make one gap, which leaves two
  // parts and four points.
  const element = drawOnPage(fravel.charts.lineChart(), getVisits([4, 2, null, Number.NaN, 5, 1]));
  expect(countParts(element)).toBe(2);
  expect(element.querySelectorAll('.fv-point')).toHaveLength(4);
});

it('leaves enough space for long labels at any width', () => {
  const data = getVisits([4, 2, 5, 1, 3]);
  for (const group of data.properties?.groups ?? []) group.label += ': waiting for the approval of the board';
  // Tries many widths, because wrapping and shortening change with the space for each label.
  for (let width = 300; width <= 600; width += 20) {
    const element = drawOnPage(fravel.charts.lineChart().wrapTicks(true), data, { width });
    const chart = element.getBoundingClientRect();
    for (const label of element.querySelectorAll('.fv-axis-x .tick text')) {
      const { right, bottom } = label.getBoundingClientRect();
      // Parts of a pixel are tolerated, as browsers place text at fractions of a pixel.
      expect(Math.max(right - chart.right, bottom - chart.bottom), `${width} pixels`).toBeLessThan(1);
    }
  }
});

it('writes out months with their year on a phone', () => {
  const data = getVisits(Array(12).fill(1));
  for (const group of data.properties?.groups ?? []) group.label = 'September 2026';
  const element = drawOnPage(fravel.charts.lineChart().wrapTicks(true), data);
  // The set folds equal labels into one entry, so a single shortened label would add a second
  // entry and fail the test.
  expect(new Set(getTexts(element, '.fv-axis-x .tick text'))).toEqual(new Set(['September 2026']));
});

it('draws a series with one value as a horizontal line', () => {
  const element = drawOnPage(fravel.charts.lineChart(), getVisits([-10], [-30]));
  const plot = element.querySelector('.fv-axis-y .domain')?.getBoundingClientRect();
  for (const point of element.querySelectorAll('.fv-point')) {
    const { top, bottom } = point.getBoundingClientRect();
    // Strictly inside the plot: a scale that just spans the two values would put the points on its
    // edges.
    expect(top).toBeGreaterThan(plot?.top ?? 0);
    expect(bottom).toBeLessThan(plot?.bottom ?? 0);
  }
  const { width } = element.querySelector('path.fv-line')?.getBoundingClientRect() ?? {};
  expect(width).toBeGreaterThan(250);
});

it('reports the point nearest to the pointer, and the point that was clicked', async () => {
  const tell = vi.fn();
  const chart = fravel.charts.lineChart().clipVoronoi(false).seriesClick(tell);
  const element = drawOnPage(chart, getVisits([4, 2], [1, 3]));
  const area = await findPointArea(element, 1);
  await userEvent.hover(area);
  expect(getTexts(document, '.xy-tooltip p')).toEqual(['GroupWeek 2', 'KeyTeam 1', 'Count2']);
  await userEvent.click(area);
  expect(document.querySelector('.xy-tooltip')).toBeNull();
  // The indexes count from 0, so this is the second week of the first team, the same point that
  // the tooltip showed.
  const event = expect.objectContaining({ groupIndex: 1, pointIndex: 1, seriesIndex: 0 });
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.any(Array), event, chart, ['Week 1', 'Week 2']);
});

it('switches the shape of the lines and fills them', async () => {
  const tellState = vi.fn();
  const chart = fravel.charts.lineChart();
  chart.dispatch.on('stateChange', tellState);
  const element = drawOnPage(chart, getVisits([4, 2, 5]), { width: 600 });
  const choose = async (name: string) => {
    // A missing control is passed over without an error here, and shows up in the expectations
    // that follow.
    const control = [...element.querySelectorAll('[aria-pressed]')].find((each) => each.textContent === name);
    if (control) await userEvent.click(control);
  };
  await choose('Basis');
  await choose('Area');
  expect(element.querySelectorAll('.fv-area')).toHaveLength(1);
  // The last call holds both choices, so choosing the area has not reset the curve.
  expect(tellState).toHaveBeenLastCalledWith({ disabled: [false], interpolate: 'basis', isArea: true });
  await choose('Line');
  expect(element.querySelectorAll('.fv-area')).toHaveLength(0);
});

it('does nothing after the chart was removed from the page', () => {
  // The clock has to be replaced before the drawing, or the chart's timers would be real ones that
  // runAllTimers can't reach.
  vi.useFakeTimers();
  const element = drawOnPage(fravel.charts.lineChart(), getVisits([4, 2]));
  element.remove();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(element.querySelector('.fv-path-0')).toBeNull();
});
