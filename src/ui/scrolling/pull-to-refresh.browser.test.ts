/*
 * Drives the pull-to-refresh scroller with touches sent through the DevTools protocol and with
 * scripted scrolling. Tests open a page 3000 pixels long, so there is something to scroll, and
 * read the result from mocks, the transform of the content and the state of the header. A load
 * stays pending until a test calls `finishLoad`, which leaves time to examine the loading state.
 * The `loadData` mock is shared, so its calls are cleared before each test.
 */
import '../../styles';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { app } from '../../framework/app';
import { TarvoView } from '../tarvo-view';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { type PullToRefreshOptions, pullToRefreshScroller } from './pull-to-refresh-scroller';

/** Moves a finger up or down the middle of the page, with real browser input. */
async function drag(from: number, to: number): Promise<void> {
  // The page of a test is a frame, which may be scaled down.
  const frame = window.frameElement?.getBoundingClientRect();
  // A frame 800 pixels wide inside but shown 400 wide gives 0.5, so a height of 300 is sent as
  // 150.
  const scale = (frame?.width ?? innerWidth) / innerWidth;
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: number[]) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: heights.map((y) => ({ x: 100 * scale, y: y * scale })),
    });
  await send('touchStart', from);
  for (const part of [0.1, 0.25, 0.5, 0.75, 1]) await send('touchMove', from + (to - from) * part);
  // Pause before lifting the finger, or the content keeps rolling.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await send('touchEnd');
}

/**
 * Settles the latest load. Each call of `loadData` replaces it.
 */
let finishLoad = (_error?: Error): void => {};
const loadData = vi.fn(
  () =>
    new Promise<void>((resolve, reject) => {
      finishLoad = (error) => (error ? reject(error) : resolve());
    }),
);

class Page extends TarvoView {
  override template = 'page';
  override loadData = loadData;
  onBeforePtr = vi.fn();
  onScrollerScrollEnd = vi.fn();
}

function open(options: Partial<PullToRefreshOptions> = {}): Page {
  const view = app.view.createView({ name: Page });
  pullToRefreshScroller({ view, ...options });
  document.body.append(view.el);
  view.render();
  return view;
}

/**
 * Undefined until the first pull, which creates the header.
 */
function getState(): string | null | undefined {
  return document.querySelector('.pull-to-refresh')?.getAttribute('data-state');
}

/** How far the content is held down. */
function getOffset(view: TarvoView): string | undefined {
  return view.scroll?.el.style.transform;
}

beforeEach(() => {
  vi.clearAllMocks();
  setUpApp({ page: '<p style="height: 3000px">Long</p>' });
  registerTemplates(app.template);
});

afterEach(() => document.body.replaceChildren());

test('reloads when pulled down far enough, and keeps the header open until then', async () => {
  const view = open();
  // The content moves half as far as the finger: 120 pixels give 60, short of the 75 needed. The
  // next drag gives 100.
  await drag(100, 220);
  expect([loadData.mock.calls.length, getOffset(view), getState()]).toEqual([0, '', 'idle']);
  await drag(100, 300);
  expect(loadData.mock.calls).toEqual([[{ forceFetch: true, byPtr: true }]]);
  expect(view.onBeforePtr).toHaveBeenCalledBefore(loadData);
  expect([getOffset(view), getState()]).toEqual(['translateY(75px)', 'loading']);
  // A touch during a load can't become a pull, so this starts no second load.
  await drag(100, 300);
  expect(loadData).toHaveBeenCalledTimes(1);
  finishLoad();
  await expect.poll(getState).toBe('idle');
  expect(getOffset(view)).toBe('');
});

test('closes the header after a failed load, too', async () => {
  open();
  await drag(100, 300);
  expect(getState()).toBe('loading');
  finishLoad(new Error('offline'));
  await expect.poll(getState).toBe('idle');
});

test('a view can replace the way it reloads', async () => {
  const view = open();
  view.onPullDownToRefresh = vi.fn();
  await drag(100, 300);
  expect(view.onPullDownToRefresh).toHaveBeenCalledTimes(1);
  expect(loadData).not.toHaveBeenCalled();
});

test('scrolls normally otherwise, and reports each arrival at an edge once', async () => {
  const [loadTopHandler, loadBottomHandler] = [vi.fn(), vi.fn()];
  const view = open({ loadTopHandler, loadBottomHandler });
  await drag(500, 200);
  await expect.poll(() => view.scroll?.position).toBeGreaterThan(100);
  // The finger moves down, but the content isn't at its top, so this scrolls back and creates no
  // header.
  await drag(200, 300);
  await expect.poll(() => view.onScrollerScrollEnd.mock.calls.length).toBeGreaterThan(0);
  expect([getState(), loadData.mock.calls.length]).toEqual([undefined, 0]);
  view.scroll?.scrollTo(0, 9999);
  await expect.poll(() => loadBottomHandler.mock.calls.length).toBe(1);
  expect(loadTopHandler).not.toHaveBeenCalled();
  view.$('p').height(6000);
  // Forgets the arrival at the old end. Otherwise the next scroll event would find the scroller
  // still marked as at the bottom, and the second arrival wouldn't count.
  view.reflowScroller();
  view.scroll?.scrollTo(0, 9999);
  await expect.poll(() => loadBottomHandler.mock.calls.length).toBe(2);
  view.scroll?.scrollTo(0, 0, true);
  await expect.poll(() => loadTopHandler.mock.calls.length, { timeout: 5000 }).toBe(1);
});

test('does not take leaving the page for scrolling to the top', async () => {
  const [loadTopHandler, onScrollerScroll] = [vi.fn(), vi.fn()];
  const view = open({ loadTopHandler });
  Object.assign(view, { onScrollerScroll });
  view.scroll?.scrollTo(0, 500);
  // Wait until the scroller knows that it has left the top. Only then could a position of 0 pass
  // for an arrival.
  await expect.poll(() => onScrollerScroll.mock.calls).toEqual([[500]]);
  view.scroll?.scrollTo(0, 600);
  const screen = view.getViewContainer();
  // This listener is added after the scroller's own, so the scroller has already handled the event
  // when the promise resolves.
  const isReported = new Promise((resolve) => view.scroll?.el.addEventListener('scroll', resolve));
  screen.detach();
  await isReported;
  expect(loadTopHandler).not.toHaveBeenCalled();
  screen.appendTo(document.body);
  view.scroll?.scrollTo(0, 700);
  await expect.poll(() => onScrollerScroll.mock.lastCall).toEqual([700]);
  view.scroll?.scrollTo(0, 0);
  await expect.poll(() => loadTopHandler.mock.calls.length).toBe(1);
});

test('stays in its scroller when rendered again, and removes it when disposed', async () => {
  const view = open();
  await drag(100, 300);
  view.render();
  // One container and one header. Wrapping the view again would add another container.
  expect(document.querySelectorAll('.ptr-container, .pull-to-refresh').length).toBe(2);
  view.dispose();
  // The load ends after the view is gone, and the scroller must cope with that.
  finishLoad();
  await Promise.resolve();
  expect([document.body.childElementCount, view.scroll]).toEqual([0, undefined]);
});
