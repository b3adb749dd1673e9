import { type LabColor, lab } from 'd3-color';

/** What colours and classes are chosen by: a series, one of its points, or an entry of a menu. */
export interface Coloured {
  key?: unknown;
  color?: string;
  classes?: string;
}

/** Gives the colour or the classes of a series. */
export type SeriesRule = (item: Coloured, index: number) => string;

/** Neighbours are easy to tell apart, and each stands out on a light and on a dark ground. */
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

/** What a colour can be set to. */
export type ColorInput = string | string[] | SeriesRule;

/** Makes the rule that a list of colours, one colour or nothing stands for. */
export function getColor(colors?: ColorInput): SeriesRule {
  if (typeof colors === 'function') return colors;
  if (!colors || colors.length === 0) return defaultColor();
  if (typeof colors === 'string') return ({ color }) => color || `#${colors.replace('#', '')}`;
  return ({ color }, index) => color || (colors[index % colors.length] ?? '');
}

/** Colours by key; series that the dictionary doesn't know take the other colours from the last one on. */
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

/** A grey that can be read on a colour. */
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
