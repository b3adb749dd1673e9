/*
 * Runs the pagination switcher in a real browser, because its results depend on layout and native
 * scrolling. Each page is 300 pixels wide with a gap of 2, so the three pages rest at 0, 302 and
 * 604. The tests imitate a finger with touch events plus a scroll, then wait for the slider to
 * notice that scrolling has stopped.
 */
import $ from 'jquery';
import { beforeEach, expect, test, vi } from 'vitest';
import '../../styles';
import { icons } from '../../app/config/icons';
import { ActiveComponents } from '../../app/screens/active-components';
import { app } from '../../framework/app';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { PaginationSwitcherView } from './pagination-switcher-view';

const PAGES = '<div class="page">1</div><div class="page">2</div><div class="page">3</div>';

let onSwitch = vi.fn();

function open(activeIndex = 0): PaginationSwitcherView {
  const switcher = app.view.createView({
    name: PaginationSwitcherView,
    views: [0, 1, 2].map((index) => ({ index })),
    activeIndex,
    $parentEl: $(document.body),
    containerSelector: '.area',
    settings: { wrapperClass: 'pages', slideClass: 'page', spaceBetween: 2 },
  });
  // The pages must be in the document before the switcher renders, since its first render looks up
  // `.area` to create the slider.
  document.body.innerHTML = `<div class="area" style="width: 300px"><div class="pages">${PAGES}</div></div>`;
  document.body.append(switcher.el);
  onSwitch = vi.fn();
  switcher.on('view:switch', onSwitch);
  switcher.render();
  // Moves the pages to the starting index, which needs their measured positions.
  switcher.onAfterShow();
  return switcher;
}

const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const getPosition = () => find('.area').scrollLeft;

/** Swipes the pages, with the finger still down at the end. */
async function swipe(left: number): Promise<void> {
  const area = find('.area');
  area.dispatchEvent(new Event('touchstart'));
  // Listen before scrolling, so that the event can't be missed. The browser sends it later, not
  // during `scrollTo`.
  const isMoving = new Promise((resolve) => area.addEventListener('scroll', resolve, { once: true }));
  area.scrollTo({ left });
  await isMoving;
  expect(app.tarvo.isSwiping).toBe(true);
}

const lift = () => find('.area').dispatchEvent(new Event('touchend'));

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  // Fresh components for each test, or the menu that one test leaves open would lock the pages in
  // the next.
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    config: { ...app.config, ui: { ...app.config.ui, icons } },
  });
});

test('shows the page that the container starts with', () => {
  open(2);
  // Two pages and two gaps precede the last page: 2 * (300 + 2) = 604.
  expect(getPosition()).toBe(604);
  expect(find('.next').ariaDisabled).toBe('true');
  expect(document.body.classList).toContain('has-pagination');
});

test('pages follow each other from left to right in every language, but not what is on them', () => {
  document.documentElement.classList.add('rtl');
  open(2);
  const { direction } = getComputedStyle(find('.page'));
  expect([getPosition(), direction]).toEqual([604, 'rtl']);
  const [previous, next] = ['.prev', '.next'].map((arrow) => find(arrow).getBoundingClientRect().left);
  expect(previous).toBeLessThan(Number(next));
  // The class sits on the root element, which `open` doesn't replace, so it would leak into later
  // tests.
  document.documentElement.classList.remove('rtl');
});

test('arrows turn one page, and stop at both ends', () => {
  const switcher = open();
  // Already on the first page, so this leads to index -1 and is ignored.
  find('.prev').click();
  find('.next').click();
  expect(onSwitch.mock.calls).toEqual([[{ index: 1 }]]);
  // An arrow only announces the switch. The pages move when the container answers with this call,
  // which the test makes in its place.
  switcher.syncActive({ index: 1, disableAnimation: true });
  expect(getPosition()).toBe(302);
  expect(find('.pagination > .icon-circle')).toBe(find('.pagination').children[1]);
});

test('a swipe switches once the new page rests; a swipe back to the same page does nothing', async () => {
  open();
  await swipe(302);
  lift();
  await expect.poll(() => onSwitch.mock.calls).toEqual([[{ index: 1 }]]);
  expect(app.tarvo.isSwiping).toBe(false);
  find('.area').scrollTo({ left: 604 });
  // 320 is 18 pixels from page 1 but 284 from page 2, so page 1 stays the active one and no second
  // switch follows.
  await swipe(320);
  lift();
  await expect.poll(() => app.tarvo.isSwiping).toBe(false);
  expect([getPosition(), onSwitch.mock.calls.length]).toEqual([302, 1]);
});

test("pages that are hidden in mid-swipe don't switch", async () => {
  open(2);
  await swipe(302);
  // A hidden element has no width, so the slider ends the swipe without reporting a page. Its
  // position would otherwise read as the first page and cause a switch.
  find('.area').hidden = true;
  await expect.poll(() => app.tarvo.isSwiping).toBe(false);
  expect(onSwitch).not.toHaveBeenCalled();
});

test("pages don't move while a menu or dialog is open over them", () => {
  open();
  app.activeComponents.add({ onClose() {} });
  find('.area').dispatchEvent(new Event('touchstart'));
  expect(getComputedStyle(find('.area')).overflowX).toBe('hidden');
  // Lifting the finger unlocks the pages even though the menu is still open. The check runs anew
  // at each touch.
  lift();
  expect(getComputedStyle(find('.area')).overflowX).toBe('auto');
});

test('removes its bar and cancels a running swipe when it is disposed', async () => {
  const switcher = open();
  await swipe(302);
  switcher.dispose();
  // No polling here: disposal resets the flag at once instead of waiting for the pages to rest.
  expect(app.tarvo.isSwiping).toBe(false);
  expect(document.body.classList).not.toContain('has-pagination');
});
