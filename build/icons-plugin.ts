import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Plugin } from 'vite';
import { iconGlyphs, moduleIconGlyphs } from '../src/styles/icon-glyphs.ts';

const MODULES: Record<string, () => string> = {
  'virtual:icons.css': iconStyles,
  'virtual:module-icons.css': () => drawGlyphs(moduleIconGlyphs),
};
const NEUTRAL_GLYPH = 'circle-small';
const require = createRequire(import.meta.url);

/** Creates the styles for icons: a mask for every icon class. Only includes the drawings that are used. */
export function icons(): Plugin {
  return {
    name: 'icons',
    resolveId: (id) => (id in MODULES ? `\0${id}` : undefined),
    load: (id) => MODULES[id.slice(1)]?.(),
  };
}

export function iconStyles(): string {
  const neutral = `.icon,.qicon{--glyph:${mask(NEUTRAL_GLYPH)}}`;
  return [neutral, drawGlyphs(iconGlyphs)].join('\n');
}

function drawGlyphs(glyphs: Record<string, string>): string {
  const rows = Object.entries(glyphs).map(([glyph, classes]) => {
    const selector = classes.split(' ').map((name) => `.${name}`);
    return `${selector.join(',')}{--glyph:${mask(glyph)}}`;
  });
  return rows.join('\n');
}

function mask(glyph: string): string {
  const [name, filled] = glyph.split(' ');
  const source = readFileSync(require.resolve(`lucide-static/icons/${name}.svg`), 'utf8');
  const shapes = source.slice(source.indexOf('\n>') + 2, source.lastIndexOf('</svg>'));
  const drawing =
    `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='${filled ? '#000' : 'none'}' ` +
    `stroke='#000' stroke-width='1.9' stroke-linecap='round' stroke-linejoin='round'>${shapes}</svg>`;
  return `url("data:image/svg+xml,${encodeDrawing(drawing)}")`;
}

/** Only encodes the characters that a URL in a stylesheet can't contain, to keep it short. */
function encodeDrawing(drawing: string): string {
  return drawing
    .replace(/\s+/g, ' ')
    .replaceAll('"', "'")
    .replace(/[%#<>]/g, encodeURIComponent);
}
