/*
 * Checks in a browser how an axis writes its labels, because wrapping, staggering and turning
 * depend on the measured size of real text. Each test sets up an axis and hands it with a scale to
 * drawAxis. It then looks at the labels that stayed visible, at their overlap, or at the margin
 * that the axis reports after drawing.
 */
import { scaleBand, scaleLinear } from 'd3-scale';
import { expect, it } from 'vitest';
import type { ChartScale } from '../base/scales';
import { toNode } from '../base/selections';
import { fravel } from '../index';
import '../test-fonts';
import type { Axis } from './axis';

/** Draws an axis on an empty page, and returns its visible labels. */
function drawAxis(axis: Axis, scale: ChartScale): { group: SVGGElement; shown: Element[] } {
  // Replacing the whole page removes the axis of the previous test, so the query below finds the
  // new group.
  document.body.innerHTML = '<svg class="fravel" style="width: 600px; height: 400px"><g></g></svg>';
  const group = document.querySelector('g') ?? new SVGGElement();
  toNode(group).call(axis.scale(scale));
  const texts = [...group.querySelectorAll('text:not(.fv-axislabel)')];
  return { group, shown: texts.filter((text) => text.textContent && text.getAttribute('opacity') === '1') };
}

/** Whether labels overlap. Doesn't work for rotated text, because its bounding boxes are too large. */
const doCover = (elements: Element[]) =>
  elements.some((element, index) => {
    // Compares each label only with the one after it, so labels have to come in their order along
    // the axis. The last one has no neighbour and can't overlap.
    const box = element.getBoundingClientRect();
    const next = elements[index + 1]?.getBoundingClientRect();
    return next && box.right > next.left && box.bottom > next.top && box.top < next.bottom;
  });

const STAGES = ['Prospecting', 'Needs Analysis', 'Proposal/Price Quote', 'Negotiation Review'];

// Four groups without padding share the length equally: 600 pixels give each 150, 380 give 95 and
// 300 give 75. The fourth case changes no setting, so it shows the default angle.
it.each<[way: string, length: number, set: (axis: Axis) => Axis, shape: RegExp]>([
  ['side by side', 600, (axis) => axis.wrapTicks(true), /^<text[^>]*>Prospecting<\/text>$/],
  ['in lines', 380, (axis) => axis.wrapTicks(true), /<tspan x="0" dy="1em">Analysis<\/tspan>/],
  ['in two rows', 420, (axis) => axis.staggerTicks(true), / y="2\d/],
  ['turned by 30 degrees', 300, (axis) => axis, /rotate\(30\)/],
  ['turned by 45 degrees', 300, (axis) => axis.rotateTicks(45), /rotate\(45\)/],
])('writes the labels of groups %s in %d pixels', (way, length, set, shape) => {
  const axis = set(fravel.models.axis().valueFormat((group) => STAGES[Number(group)]));
  const { shown } = drawAxis(axis, scaleBand<string | number>().domain([0, 1, 2, 3]).range([0, length]));
  expect(shown.map(({ outerHTML }) => outerHTML).some((text) => shape.test(text))).toBe(true);
  expect(shown).toHaveLength(4);
  if (!way.startsWith('turned')) expect(doCover(shown)).toBe(false);
});

it('cuts the last line of a long label, so that it fits with its ellipsis', () => {
  const label = 'Waiting for the responsible supervisor of the department';
  const axis = fravel.models
    .axis()
    .wrapTicks(true)
    .valueFormat(() => label);
  const { shown } = drawAxis(axis, scaleBand<string | number>().domain([0, 1, 2, 3]).range([0, 320]));
  expect(shown[0]?.lastChild?.textContent).toMatch(/^\S+\.\.\.$/);
  expect(doCover(shown)).toBe(false);
});

it('shows the ends of its scale, and leaves out ticks that are too close', () => {
  const axis = fravel.models.axis().orient('left').tickSize(-200);
  // Zero lies 4/105 of 400 pixels, about 15, from the end label -4, and 100 lies about 4 from 101.
  // Both give way to the end labels.
  const { group, shown } = drawAxis(axis, scaleLinear([-4, 101], [400, 0]));
  expect(shown.map(({ textContent }) => textContent)).toEqual([
    '-4',
    '10',
    '20',
    '30',
    '40',
    '50',
    '60',
    '70',
    '80',
    '90',
    '101',
  ]);
  // Hiding a label keeps its line. The negative size times the direction of a left axis, -200 *
  // -1, makes the line run 200 pixels to the right.
  expect(group.querySelector('.zero')?.getAttribute('x2')).toBe('200');
});

it('reports the space that it needs', () => {
  const axis = fravel.models.axis().valueFormat((value) => `${value} pieces`);
  const { shown } = drawAxis(axis, scaleLinear([0, 1000], [0, 500]));
  const { right = 0, height = 0 } = shown.at(-1)?.getBoundingClientRect() ?? {};
  const plain = axis.margin();
  expect(plain.bottom).toBeCloseTo(4 + height);
  expect(plain.right).toBeGreaterThan(20);
  expect(right).toBeLessThanOrEqual(510);
  // The title adds its own thickness and the default distance of 8 to the space below the axis.
  drawAxis(axis.axisLabel('Amount'), scaleLinear([0, 1000], [0, 500]));
  expect(axis.margin().bottom).toBe(plain.bottom + axis.labelThickness() + 8);
});
