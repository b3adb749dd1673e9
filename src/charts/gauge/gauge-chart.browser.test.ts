/*
 * Draws gauges in a real page and reads back the needle's rotation and the texts of the labels and
 * the odometer. The expected angles follow from a half circle that runs from -90 to 90 degrees
 * over the sum of the bands.
 */
import { expect, it } from 'vitest';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';

const getNeedle = (element: SVGSVGElement) => element.querySelector('.fv-needle')?.getAttribute('transform');

it('points to a value on a scale of bands, which keep their positions when the user hides one', () => {
  // The scale runs to 10 + 20 + 30 = 60. The hidden band of 20 still takes up the stretch from 10
  // to 30.
  const data = {
    properties: { value: 25 },
    data: [10, 20, 30].map((value) => ({ key: `To ${value}`, value, disabled: value === 20 })),
  };
  const chart = fravel.charts.gaugeChart();
  const element = drawOnPage(chart, data);
  // 25 / 60 of 180 degrees is 75, and -90 + 75 = -15.
  expect(getNeedle(element)).toBe('rotate(-15)');
  expect(getTexts(element, '.fv-labels text')).toEqual(['0', '10', '60']);
  expect(getTexts(element, '.fv-odomText')).toEqual(['25']);
  data.properties.value = 900;
  chart.update();
  // 900 is beyond the end of the scale, so the needle stops at its last angle.
  expect(getNeedle(element)).toBe('rotate(90)');
  chart.setPointer(0);
  expect(getNeedle(element)).toBe('rotate(-90)');
  chart.setPointer()?.(30);
  expect(getNeedle(element)).toBe('rotate(0)');
});

it('reads amounts with the function of an extension, from any member', () => {
  const amounts = new Map([
    ['Won', 10],
    ['Open', 30],
  ]);
  const chart = fravel.charts.gaugeChart().y(({ key }: { key?: string }) => amounts.get(String(key)));
  const element = drawOnPage(chart, { data: [...amounts.keys()].map((key) => ({ key })) });
  // No series has a value, so the bands end at 10 and at 10 + 30 = 40.
  expect(getTexts(element, '.fv-labels text')).toEqual(['0', '10', '40']);
});

it('shows money in the currency of the user', () => {
  const data = {
    properties: { value: 1500, yDataType: 'currency' as const },
    data: [{ key: 'All', value: 4000 }],
  };
  const chart = fravel.charts.gaugeChart().locality({ currency: ['€', ''], thousands: '.', decimal: ',' });
  const element = drawOnPage(chart, data);
  expect(getTexts(element, '.fv-labels text, .fv-odomText')).toEqual(['€0', '€4k', '€1.500']);
});

it('keeps the upright labels at both ends inside the drawing', () => {
  const data = { data: [{ key: 'All', value: 987_654_321 }] };
  // In a wide, low drawing the height limits the ring, so long labels at its ends would be the
  // first to stick out.
  const element = drawOnPage(fravel.charts.gaugeChart(), data, { width: 800, height: 250 });
  const end = element.getBoundingClientRect().bottom;
  for (const label of element.querySelectorAll('.fv-labels text')) {
    expect(label.getBoundingClientRect().bottom).toBeLessThanOrEqual(end);
  }
});
