import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Plugin } from 'vite';
import { iconGlyphs, moduleIconGlyphs } from '../src/styles/icon-glyphs.ts';

const MODULES: Record<string, () => string> = {
  'virtual:icons.css': iconStyles,
  'virtual:module-icons.css': moduleIconStyles,
};
const NEUTRAL_GLYPH = 'circle-small';
/** The classes that every icon has one of, the glyph on the round ground of a user, and the check box of a list item. */
const ICONS = '.icon,.qicon,.user-icon::before,.list-item__multi-select::before';
const SIZE = 24;
const require = createRequire(import.meta.url);

/**
 * Creates the styles for icons. All glyphs are in one sheet, and each icon class shows its part of it: the browser takes
 * several milliseconds for each image. Only includes the drawings that are used.
 */
export function icons(): Plugin {
  return {
    name: 'icons',
    resolveId: (id) => (id in MODULES ? `\0${id}` : undefined),
    load: (id) => MODULES[id.slice(1)]?.(),
  };
}

export function iconStyles(): string {
  // Icons show the start of the sheet unless their class has a glyph.
  const glyphs = [NEUTRAL_GLYPH, ...Object.keys(iconGlyphs)];
  return [`${ICONS}{${drawSheet(glyphs)}}`, ...placeGlyphs(glyphs, iconGlyphs)].join('\n');
}

export function moduleIconStyles(): string {
  const glyphs = Object.keys(moduleIconGlyphs);
  const all = Object.values(moduleIconGlyphs).map(toSelector).join();
  return [`${all}{${drawSheet(glyphs)}}`, ...placeGlyphs(glyphs, moduleIconGlyphs)].join('\n');
}

function placeGlyphs(glyphs: string[], classes: Record<string, string>): string[] {
  return Object.entries(classes).map(([glyph, names]) => {
    const place = (100 * glyphs.indexOf(glyph)) / (glyphs.length - 1);
    return `${toSelector(names)}{mask-position:0 ${place.toFixed(4)}%}`;
  });
}

function toSelector(classes: string): string {
  return classes
    .split(' ')
    .map((name) => `.${name}`)
    .join();
}

/** Draws the glyphs one below the other. Without a size of its own, WebKit would cut the sheet in the wrong places. */
function drawSheet(glyphs: string[]): string {
  const height = SIZE * glyphs.length;
  const drawing =
    `<svg xmlns='http://www.w3.org/2000/svg' width='${SIZE}' height='${height}' viewBox='0 0 ${SIZE} ${height}' fill='none' ` +
    `stroke='#000' stroke-width='1.9' stroke-linecap='round' stroke-linejoin='round'>${glyphs.map(drawGlyph).join('')}</svg>`;
  return `mask-image:url("data:image/svg+xml,${encodeDrawing(drawing)}")`;
}

function drawGlyph(glyph: string, index: number): string {
  const [name, filled] = glyph.split(' ');
  const source = readFileSync(require.resolve(`lucide-static/icons/${name}.svg`), 'utf8');
  const shapes = source.slice(source.indexOf('\n>') + 2, source.lastIndexOf('</svg>'));
  return `<g transform='translate(0 ${SIZE * index})'${filled ? " fill='#000'" : ''}>${shapes}</g>`;
}

/** Only encodes the characters that a URL in a stylesheet can't contain, to keep it short. */
function encodeDrawing(drawing: string): string {
  return drawing
    .replace(/\s+/g, ' ')
    .replaceAll('> <', '><')
    .replaceAll('"', "'")
    .replace(/[%#<>]/g, encodeURIComponent);
}
