/*
 * Draws a small team as a tree in a real browser and operates it like a user or a caller would.
 * The tests cover collapsing with and without animation, showing a part of the tree, custom
 * positions and ids, and the limits of the zoom. They share one helper, which draws the tree and
 * reads the visible ids as a sorted text.
 */
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawOnPage, getTexts } from '../chart-test-page';
import { fravel } from '../index';

/**
 * Five nodes and four links. A new object for each test is needed, because collapsing changes the
 * data itself.
 */
const getTeam = () => ({
  id: 1,
  children: [{ id: 2, children: [{ id: 4 }, { id: 5 }] }, { id: 3 }],
});

/** Draws a tree whose cards show their ids. */
function drawTeam() {
  // A mock, so that a test can count how often a content is drawn.
  const write = vi.fn((content, { data }) => {
    const text = content.append('text').text(data.id);
    // Long names are cut off at the width of their card.
    expect(text.node().getBBox().width).toBeGreaterThan(0);
  });
  const chart = fravel.charts.treeChart().nodeRenderer(write);
  const element = drawOnPage(chart, getTeam());
  // Sorting makes the text independent of the order of the cards in the page.
  return { chart, element, write, getShown: () => getTexts(element, '.fv-card text').sort().join('') };
}

it('collapses and expands the nodes below a node', async () => {
  const { element, write, getShown } = drawTeam();
  expect([getShown(), element.querySelectorAll('.link').length]).toEqual(['12345', 4]);
  for (const id of ['node-1', 'node-4', 'link-1-2', 'link-2-4']) {
    expect(element.querySelectorAll(`#${id}`), id).toHaveLength(1);
  }
  // Leaves have hidden buttons, so the remaining ones belong to nodes 1 and 2. The second
  // collapses nodes 4 and 5.
  const [, second] = element.querySelectorAll('.fv-expcoll:not([display])');
  if (second) await userEvent.click(second);
  expect([getShown(), element.querySelectorAll('.link').length]).toEqual(['123', 2]);
  if (second) await userEvent.click(second);
  expect(getShown()).toBe('12345');
  // The content of a card is only drawn once.
  expect(write).toHaveBeenCalledTimes(5);
});

it('lets cards disappear in the node that was collapsed, and come out of it again', async () => {
  const { chart, element, getShown } = drawTeam();
  // Without a duration, cards are removed at once and there would be nothing to see leaving.
  chart.duration(200);
  chart.update();
  const [, second] = element.querySelectorAll('.fv-expcoll:not([display])');
  // Dispatched directly, the click is handled before the next line runs, so the cards can be
  // caught while they leave.
  const press = () => second?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const place = second?.closest('.fv-card')?.getAttribute('transform');
  press();
  const leaving = [...element.querySelectorAll('.fv-card.fv-leaving')];
  expect(leaving.map((card) => card.getAttribute('transform'))).toEqual([place, place]);
  // Expanding the node doesn't wait for the end.
  press();
  // The leaving cards are still in the page, but their contents have moved to the new cards, so
  // each id appears once.
  expect(getShown()).toBe('12345');
  await expect.poll(() => element.querySelectorAll('.fv-leaving').length).toBe(0);
  expect([getShown(), element.querySelectorAll('.link').length]).toEqual(['12345', 4]);
});

it('shows a part of the tree, and all of it', () => {
  const { chart, getShown } = drawTeam();
  chart.filter(2);
  expect(getShown()).toBe('245');
  chart.filter('nobody');
  // An unknown id keeps the part that was shown before.
  expect(getShown()).toBe('245');
  chart.showall();
  expect(getShown()).toBe('12345');
});

it('places cards where the caller wants them, under ids of its own', () => {
  const chart = fravel.charts
    .treeChart()
    .x(({ data }) => 100 * Number(data.id))
    .y(7)
    .getId(({ data, depth }) => `${depth}-${data.id}`)
    .getCardId(({ data }) => `person-${data.id}`);
  const element = drawOnPage(chart, getTeam());
  const getCard = () => element.querySelector('#person-4')?.closest('.fv-card')?.getAttribute('transform');
  expect(getCard()).toBe('translate(400,7)');
  chart.orientation('horizontal');
  // The positions come from the caller, so the direction has no influence on them.
  expect(getCard()).toBe('translate(400,7)');
  // The id is built from the depth in the whole tree, where node 2 is at depth 1.
  chart.filter('1-2');
  expect(element.querySelectorAll('.fv-card')).toHaveLength(3);
});

it('zooms only within the limits', () => {
  const { chart } = drawTeam();
  // The order matters: 5 is limited to 2, and the step from there to -8 is limited to 0.25.
  expect([chart.zoomLevel(5), chart.zoomStep(-10), chart.zoomScale()]).toEqual([2, 0.25, 0.25]);
});
