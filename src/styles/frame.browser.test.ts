import { beforeEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import frame from '../../index.html?raw';
import '.';

beforeEach(() => {
  document.body.innerHTML = frame;
});

/** Where a pane begins and ends, in pixels from the left; nothing when it isn't there. */
function getPlace(id: string): number[] {
  const box = document.getElementById(id)?.getBoundingClientRect();
  return box?.width ? [box.left, box.right] : [];
}

it.each<[width: number, html: string, body: string, list: number[], record: number[]]>([
  [390, 'portrait', 'mobile', [0, 390], []],
  [390, 'portrait', 'mobile show-content-child', [], [0, 390]],
  [1024, 'landscape', 'tablet', [0, 1024], []],
  [1024, 'landscape', 'tablet show-content-child', [0, 340], [340, 1024]],
  [1024, 'landscape rtl', 'tablet show-content-child', [684, 1024], [0, 684]],
  [700, 'portrait', 'tablet show-content-child', [0, 308], [308, 700]],
  [700, 'portrait rtl', 'tablet show-content-child', [392, 700], [0, 392]],
  [600, 'portrait', 'tablet narrow-tablet-mode', [0, 600], []],
  [600, 'portrait', 'tablet narrow-tablet-mode show-content-child', [], [0, 600]],
  [960, 'landscape', 'tablet narrow-tablet-mode show-content-child', [0, 340], [340, 960]],
  [390, 'landscape', 'tablet show-content-child', [], [0, 390]],
  [1024, 'landscape', 'tablet show-content-child body--search-onfocus', [0, 1024], [340, 1024]],
])('on a page of %d pixels (%s, %s) the list lies at %j and the record at %j', async (...row) => {
  const [width, html, body, list, record] = row;
  await page.viewport(width, 800);
  document.documentElement.className = html;
  document.body.className = body;
  expect([getPlace('content'), getPlace('content-child')]).toEqual([list, record]);
});

it.each(['ltr', 'rtl'])(
  'the page stays in its place when something beyond its edge is looked for (%s)',
  (html) => {
    document.documentElement.className = html;
    document.getElementById('content-overlay')?.scrollIntoView();
    expect(getPlace('wrapper')[0]).toBe(0);
  },
);

it('alerts lie above the buttons at the bottom of a screen', () => {
  document
    .getElementById('content')
    ?.insertAdjacentHTML('beforeend', '<div class="actions-bar" style="bottom: 0; position: absolute">');
  document.getElementById('alerts')?.append('Saved');
  const [bar, alerts] = ['.actions-bar', '#alerts'].map((selector) =>
    document.querySelector(selector)?.getBoundingClientRect(),
  );
  expect(alerts?.height).toBeGreaterThan(0);
  expect(alerts?.bottom).toBe(bar?.top);
});
