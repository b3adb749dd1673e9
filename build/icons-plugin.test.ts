import { expect, it } from 'vitest';
import { iconStyles } from './icons-plugin.ts';

it('draws every icon class in the table, and a neutral glyph for all others', () => {
  const styles = iconStyles();
  expect(styles).toContain('.qicon,.user-icon::before{mask-image:url("data:image/svg+xml,');
  expect(styles).toMatch(/\.icon-star,[^{]+\{mask-position:0 [\d.]+%\}/);
  expect(styles).not.toMatch(/undefined|NaN/);
});
