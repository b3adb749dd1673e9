/*
 * Draws multibar charts on a real page and checks what a user gets: the boxes of the bars, texts,
 * scrolling, controls, tooltips and clicks. The tests build their data with one helper and measure
 * the rendered elements, because positions and sizes depend on the browser's layout. Scrolling is
 * read from the transform of the group that holds the bars.
 */
import { describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { ChartData } from '../base/chart-data';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';
import type { MultibarChart } from './multibar-chart';

/** Returns a series for each row, with an amount for each quarter. */
const getRevenue = (...rows: number[][]): ChartData => ({
  properties: {
    groups: rows[0]?.map((_amount, index) => ({ label: `Q${index + 1}` })),
    yDataType: 'currency',
  },
  data: rows.map((amounts, index) => ({
    key: `Source ${index + 1}`,
    values: amounts.map((y, group) => ({ x: group + 1, y })),
  })),
});

/**
 * Bars whose inline style contains "none" are skipped. The rest come in document order, which the
 * tests use as series by series.
 */
const getBars = (element: SVGSVGElement) =>
  Array.from(element.querySelectorAll('.fv-bar:not([style*=none]) .fv-base'), (bar) =>
    bar.getBoundingClientRect(),
  );

/** Returns the scroll offset of the bars. */
const getOffset = (element: SVGSVGElement) =>
  Number(
    /translate\((-?[\d.]+)/.exec(
      element.querySelector('.fv-bars-wrap')?.getAttribute('transform') ?? '',
    )?.[1],
  );

/**
 * The event starts at the bars and bubbles, so a listener on an element around them receives it
 * too.
 */
const wheel = (element: SVGSVGElement, deltaX: number) =>
  element.querySelector('.fv-bars-wrap')?.dispatchEvent(new WheelEvent('wheel', { deltaX, bubbles: true }));

it.each<[name: string, isStacked: boolean, isVertical: boolean]>([
  ['standing', true, true],
  ['standing side by side', false, true],
  ['lying', true, false],
  ['lying side by side', false, false],
])(
  'draws %s bars as long as their values, negative ones beyond the zero line, even if they add up to 0',
  (_name, isStacked, isVertical) => {
    const chart = fravel.charts.multibarChart().stacked(isStacked).vertical(isVertical);
    const element = drawOnPage(chart, getRevenue([100, 50, -50, -100]), { width: 400 });
    const [first, second, negative] = getBars(element);
    // The start is the side of a negative bar that touches the zero line, and the end is the side
    // of a positive bar that does. For upright bars these are the top and the bottom.
    const [length, start, end] = isVertical
      ? (['height', 'top', 'bottom'] as const)
      : (['width', 'right', 'left'] as const);
    expect((first?.[length] ?? 0) / (second?.[length] ?? 1)).toBeCloseTo(2, 1);
    // A precision of -0.5 allows a difference of about 1.6 pixels.
    expect(negative?.[length]).toBeCloseTo(second?.[length] ?? 0, -0.5);
    expect(negative?.[start]).toBe(second?.[end]);
  },
);

it('reads the values of its bars once, however often it draws them', () => {
  // The result differs from its input, so reading an amount twice would show: 100 would become
  // $400 instead of $200.
  const double = ({ y }: { y: number }) => 2 * y;
  const chart = fravel.charts.multibarChart().showValues(true).y(double);
  const element = drawOnPage(chart, getRevenue([100, 50], [25, 10]), { width: 400 });
  const getValues = () => getTexts(element, '.fv-bar .fv-label-value');
  expect(getValues()).toEqual(['$200', '$100', '$50', '$20']);
  chart.update();
  expect(getValues()).toEqual(['$200', '$100', '$50', '$20']);
  // A new reader has to start from the given 100, not from the 200 that the previous reader
  // returned.
  chart.y(({ y }) => y).update();
  expect(getValues()).toEqual(['$100', '$50', '$25', '$10']);
});

describe('groups that need more space than the plot has', () => {
  const five = () => getRevenue([1, 2, 3, 4, 5]);

  /** Makes the plot itself 300 pixels wide. */
  function drawPlotOf300(chart: MultibarChart): SVGSVGElement {
    const element = drawOnPage(chart, five(), { width: 300 });
    const { width = 0 } = element.querySelector('.fv-scroll-target')?.getBoundingClientRect() ?? {};
    // The axis and margins take 300 - width pixels, so the chart needs that much more than 300. If
    // the plot is 240 wide at first, the chart becomes 360 wide.
    chart.width(600 - width).update();
    return element;
  }

  it('can be dragged from the first to the last', () => {
    const element = drawPlotOf300(fravel.charts.multibarChart());
    expect(getOffset(element)).toBe(-1);
    wheel(element, 500);
    // Five stacked columns of 72 and the padding of 18 need 378 pixels. The plot shows 300 of
    // them, so the offset stops at -78, although the wheel moved by 500.
    expect(getOffset(element)).toBeCloseTo(-78, 5);
    wheel(element, -500);
    expect(getOffset(element)).toBe(-1);
  });

  it('scroll back into view when there is enough space for all', () => {
    const chart = fravel.charts.multibarChart();
    const element = drawPlotOf300(chart);
    wheel(element, 500);
    // The bars need 378 pixels, so at this width nothing is left to scroll and the old offset has
    // to be dropped.
    chart.width(500).update();
    expect(getOffset(element)).toBe(0);
  });

  it('show all of the first label, even if it is wider than its bars, until it is dragged away', () => {
    const data = five();
    Object.assign(data.properties?.groups?.[0] ?? {}, { label: 'Not decided yet' });
    const element = drawOnPage(fravel.charts.multibarChart(), data, { width: 300 });
    const label = element.querySelector('.fv-axis-x .tick text');
    const { left = 0, top = 0, height = 0 } = label?.getBoundingClientRect() ?? {};
    // Where it is cut, it can't be touched either.
    expect(document.elementsFromPoint(left + 1, top + height / 2)).toContain(label);
    // A short drag takes just a part of the label past the edge, so the same label can be tested
    // on both sides of it.
    wheel(element, 40);
    const edge = element.querySelector('.fv-scroll-target')?.getBoundingClientRect().left ?? 0;
    expect(label?.getBoundingClientRect().right).toBeGreaterThan(edge);
    // The box of the label still reaches past the edge, but a point 2 pixels outside the plot must
    // no longer hit it.
    expect(document.elementsFromPoint(edge - 2, top + height / 2)).not.toContain(label);
  });

  it('can be dragged until the last label is visible, even if only the labels need more space', () => {
    const data = five();
    for (const group of data.properties?.groups ?? []) group.label += ' of the year after next';
    // The columns need 378 pixels. The widths go from charts that are narrower than this to wider
    // ones, where the long labels can be the sole reason to scroll.
    for (const width of [340, 380, 420, 460]) {
      const element = drawOnPage(fravel.charts.multibarChart(), data, { width });
      wheel(element, 500);
      const labels = Array.from(element.querySelectorAll('.fv-axis-x .tick text'));
      const end = Math.max(...labels.map((label) => label.getBoundingClientRect().right));
      expect(end, `${width} pixels`).toBeLessThanOrEqual(element.getBoundingClientRect().right);
    }
  });
});

it('switches between grouped and stacked bars', async () => {
  const chart = fravel.charts.multibarChart();
  const tellState = vi.fn();
  chart.dispatch.on('stateChange', tellState);
  const element = drawOnPage(chart, getRevenue([10, 20], [30, 40]), { width: 500 });
  // There are two groups, so bars 0 and 2 are those of both series in Q1. Stacked bars share their
  // left side; bars side by side do not.
  const isSideBySide = () => (getBars(element)[0]?.left ?? 0) < (getBars(element)[2]?.left ?? 0);
  expect(isSideBySide()).toBe(false);
  // The order of the buttons is that of the chart's controls: grouped first, then stacked.
  const [grouped, stacked] = element.querySelectorAll('.fv-controls-wrap [aria-pressed]');
  if (grouped) await userEvent.click(grouped);
  expect(isSideBySide()).toBe(true);
  expect(tellState).toHaveBeenLastCalledWith(
    expect.objectContaining({ stacked: false, disabled: [false, false], active: [false, false] }),
  );
  if (stacked) await userEvent.click(stacked);
  expect(isSideBySide()).toBe(false);
});

it('reports the group and share of a bar, and the bar that was clicked', async () => {
  const tell = vi.fn();
  const chart = fravel.charts.multibarChart().seriesClick(tell);
  const element = drawOnPage(chart, getRevenue([10, 0, 20], [30, 0, 0]), { width: 500 });
  const [bar] = element.querySelectorAll('.fv-bar');
  // Q1 adds up to 10 + 30 = 40, so a bar of 10 has a share of 25%.
  expect(bar?.ariaLabel).toBe('Group, Q1, Key, Source 1, Amount, $10, Percent, 25%');
  if (bar) await userEvent.hover(bar);
  expect(getTexts(document, '.xy-tooltip p')).toEqual(['GroupQ1', 'KeySource 1', 'Amount$10', 'Percent25%']);
  if (bar) await userEvent.click(bar);
  const event = expect.objectContaining({ groupIndex: 0, group: expect.objectContaining({ label: 'Q1' }) });
  // The empty group is left out.
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.any(Array), event, chart, ['Q1', 'Q3']);
});

it('shows neither the name nor the share of a single series in the tooltip', async () => {
  const data = getRevenue([10, 20]);
  // The series name equals the key that the helper gives to the first row.
  data.properties = { ...data.properties, seriesName: 'Source 1' };
  const element = drawOnPage(fravel.charts.multibarChart(), data, { width: 500 });
  const [bar] = element.querySelectorAll('.fv-bar');
  if (bar) await userEvent.hover(bar);
  expect(getTexts(document, '.xy-tooltip p')).toEqual(['GroupQ1', 'Amount$10']);
});

it('keeps the bars over their labels if the keys of the groups are given', () => {
  // The keys match the x values of the points, which count from 1.
  const chart = fravel.charts.multibarChart().xDomain([1, 2, 3]);
  chart.xValueFormat((key, _index, label) => `${key}: ${label}`);
  const element = drawOnPage(chart, getRevenue([10, 20, 30]), { width: 500 });
  const getMiddles = (selector: string) =>
    Array.from(element.querySelectorAll(selector), (each) => {
      const { left, right } = each.getBoundingClientRect();
      // Gives the middle in steps of 10 pixels, so small differences between a bar and its text
      // don't matter: 198 and 203 both become 20.
      return Math.round((left + right) / 20);
    });
  expect(getMiddles('.fv-bar .fv-base')).toEqual(getMiddles('.fv-axis-x .tick text'));
  expect(getTexts(element, '.fv-axis-x .tick text')).toEqual(['1: Q1', '2: Q2', '3: Q3']);
});
