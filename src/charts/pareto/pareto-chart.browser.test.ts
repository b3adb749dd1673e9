/*
 * Draws Pareto charts on a real browser page and checks their scale, legends, line positions,
 * styling and tooltips. Drawing writes the computed running totals back into the series objects,
 * so a test can read them from the data it passed in. For the same reason each chart gets fresh
 * data from getForecast. Clicks on legend entries go through press.
 */
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { ChartData } from '../base/chart-data';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';

/** Returns two series of monthly amounts, and their running total. */
const getForecast = (quota = 140): ChartData => ({
  properties: {
    groupData: [
      { l: 'May', t: 100 },
      { l: ['June'], t: 50 },
    ],
    quota,
    quotaLabel: 'Quota',
  },
  data: [
    { key: 'Won', type: 'bar', values: [80, 40].map((y, index) => ({ x: index + 1, y })) },
    { key: 'Open', type: 'bar', values: [20, 10].map((y, index) => ({ x: index + 1, y })) },
    { key: 'Won, total', type: 'line', values: [80, 120].map((y, index) => ({ x: index + 1, y })) },
    { key: 'Open, total', type: 'line', values: [20, 30].map((y, index) => ({ x: index + 1, y })) },
  ],
});

/**
 * Clicks the first button whose text is exactly the name. If there is none, nothing is clicked and
 * no error occurs, so a wrong name only shows up in the expectations that follow.
 */
const press = async (element: SVGSVGElement, name: string) => {
  const entry = [...element.querySelectorAll('[role=button]')].find((each) => each.textContent === name);
  if (entry) await userEvent.click(entry);
};

const getAmounts = (data: ChartData, index: number) => data.data?.[index]?.values?.map(({ y }) => y);

// The groups add up to 100 and 50, so the running total ends at 150 and outweighs a quota of 140.
// A quota of 151 outweighs the total and is rounded up to the next ten, 160.
it.each([
  [140, [0, 150]],
  [151, [0, 160]],
])('makes room for a quota of %i', (quota, domain) => {
  const chart = fravel.charts.paretoChart();
  drawOnPage(chart, getForecast(quota));
  expect(chart.yAxis.domain()).toEqual(domain);
});

it('subtracts hidden series from the running total, and shows all when none is left', async () => {
  const data = getForecast();
  const element = drawOnPage(fravel.charts.paretoChart(), data);
  expect(getAmounts(data, 2)).toEqual([100, 150]);
  await press(element, 'Won');
  expect(getAmounts(data, 2)).toEqual([20, 30]);
  // Hiding the last visible series brings both back, so the totals are 80 + 20 = 100 and 100 + 50
  // = 150 again.
  await press(element, 'Open');
  expect(getAmounts(data, 2)).toEqual([100, 150]);
});

it('draws each line over the bars of its own series, and hides both together', async () => {
  const element = drawOnPage(fravel.charts.paretoChart().stacked(false), getForecast());
  const getMiddles = (selector: string) =>
    Array.from(element.querySelectorAll(selector), (each) => {
      const { left, right } = each.getBoundingClientRect();
      return Math.round((left + right) / 2);
    });
  expect(getMiddles('.fv-lines-wrap2 .fv-point')).toEqual(getMiddles('.fv-bar .fv-base'));
  await press(element, 'Won');
  // One line is left, with a point for each of the two groups.
  expect(getMiddles('.fv-lines-wrap2 .fv-point')).toHaveLength(2);
});

it('styles lines like bars, and has the mode in its state', () => {
  const chart = fravel.charts.paretoChart().colorData('class').stacked(false);
  const element = drawOnPage(chart, getForecast());
  expect(element.querySelector('.fv-lines-wrap2 .fv-fill01')).not.toBeNull();
  expect(chart.state().stacked).toBe(false);
});

it('shows no name for a quota that has none', () => {
  const { properties, data } = getForecast();
  const chart = fravel.charts.paretoChart();
  const element = drawOnPage(chart, { properties: { ...properties, quotaLabel: undefined }, data });
  expect(getTexts(element, '.fv-legend-wrap .fv-quota text')).toEqual(['']);
});

it('reports bars and quotas under the pointer', async () => {
  const element = drawOnPage(fravel.charts.paretoChart(), getForecast());
  const [bar] = element.querySelectorAll('.fv-bar');
  if (bar) await userEvent.hover(bar);
  // May has a total of 100, so a bar of 80 is 80.0%.
  expect(getTexts(document, '.xy-tooltip p')).toEqual(['Won', '80', '80.0%']);
  // The listeners are on the group around this line, so the event has to bubble to reach them.
  const quota = element.querySelector('.fv-quota-background');
  quota?.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
  expect(getTexts(document, '.xy-tooltip p').at(-1)).toBe('Quota: 140');
  expect(getTexts(element, '.fv-quota-value')).toEqual(['140']);
});
