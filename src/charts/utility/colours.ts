import { type LabColor, lab } from 'd3-color';

/** The input of color rules: a series, one of its points, or a menu entry. */
export interface Coloured {
  key?: unknown;
  color?: string;
  classes?: string;
}

/** Returns the color or the classes of a series. */
export type SeriesRule = (item: Coloured, index: number) => string;

/** Neighboring colors are easy to tell apart, and each is visible on light and dark backgrounds. */
export const PALETTE = [
  '#1285d5',
  '#2fb8aa',
  '#de3839',
  '#e0b40f',
  '#956cd6',
  '#da8ee5',
  '#3c910e',
  '#f19547',
  '#d35db1',
  '#166e90',
  '#61b923',
  '#3ab5f5',
  '#b5651d',
  '#5c6bc0',
  '#8d9b2f',
  '#c2185b',
  '#78909c',
  '#00897b',
  '#a1887f',
  '#7e57c2',
] as const;

const fromPalette = (index: number) => PALETTE[index % PALETTE.length] ?? PALETTE[0];

export function defaultColor(): SeriesRule {
  return ({ color }, index) => color || fromPalette(index);
}

/** The values that a color setting accepts. */
export type ColorInput = string | string[] | SeriesRule;

/** Creates a color rule from a list of colors, a single color or nothing. */
export function getColor(colors?: ColorInput): SeriesRule {
  if (typeof colors === 'function') return colors;
  if (!colors || colors.length === 0) return defaultColor();
  if (typeof colors === 'string') return ({ color }) => color || `#${colors.replace('#', '')}`;
  return ({ color }, index) => color || (colors[index % colors.length] ?? '');
}

/** Colors series by key. Series that aren't in the dictionary take `colors`, last one first. */
export function customTheme(
  dictionary: Record<string, string | (() => string)>,
  getKey = ({ key }: Coloured) => String(key),
  colors: readonly string[] = PALETTE,
): (item: Coloured) => string {
  let left = colors.length;
  return (item) => {
    const known = dictionary[getKey(item)];
    if (known) return typeof known === 'function' ? known() : known;
    if (left === 0) left = colors.length;
    left -= 1;
    return colors[left] ?? '';
  };
}

/** Returns a gray that is readable on a color. */
export function getTextContrast(
  color: string,
  _index?: number,
  callback?: (ground: LabColor, grey: LabColor) => void,
): string {
  const ground = lab(color);
  const { l } = ground;
  const lightness = l > 60 ? l - 18 * (4 + (l - 75) / 25) : l + 18 * (4 + (18 - l) / 25);
  const grey = lab(lightness, 0, 0);
  callback?.(ground, grey);
  return grey.formatRgb();
}
