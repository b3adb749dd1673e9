import { expect, it } from 'vitest';
import { iconStyles } from './icons-plugin.ts';

it('draws every icon class in the table, and a neutral glyph for all others', () => {
  const styles = iconStyles();
  expect(styles).toContain('.icon,.qicon{--glyph:url("data:image/svg+xml,');
  expect(styles).toMatch(/\.icon-star,[^{]+\{--glyph:url\("[^"]+fill='%23000'/);
  expect(styles).not.toContain('undefined');
});
