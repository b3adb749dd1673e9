import { expect, it } from 'vitest';
import { iconStyles, moduleIconStyles } from './icons-plugin.ts';

it.each([
  ['the app', iconStyles()],
  ['modules', moduleIconStyles()],
])('shows a whole glyph of its own for every icon class of %s', (_, styles) => {
  const sheet = decodeURIComponent(/url\("([^"]+)"\)/.exec(styles)?.[1] ?? '');
  const tops = Array.from(sheet.matchAll(/<g transform='translate\(0 (\d+)\)'[^>]*><\w/g), ([, top]) =>
    Number(top),
  );
  expect(sheet).toContain(`<svg xmlns='http://www.w3.org/2000/svg' width='24' height='${24 * tops.length}'`);

  // At 100%, an icon shows the last glyph of the sheet.
  const places = Array.from(styles.matchAll(/^\..+\{mask-position:0 ([\d.]+)%\}$/gm), ([, place]) =>
    Number(place),
  );
  const shown = places.map((place) => (place / 100) * 24 * (tops.length - 1));
  for (const top of shown) expect(top).toBeCloseTo(Math.round(top), 1);
  // The neutral glyph of the app has no class of its own.
  expect(shown.map(Math.round)).toEqual(tops.slice(-shown.length));
});

it('shows a neutral glyph for all icons that the table lacks', () => {
  expect(iconStyles()).toMatch(/^\.icon,[^{}]+\{mask-image:url\("data:image\/svg\+xml,/);
});
