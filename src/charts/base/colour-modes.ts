import { interpolateHsl } from 'd3-interpolate';
import { defaultColor, type SeriesRule } from '../utility/colours';
import type { GradientPlacement } from '../utility/svg-definitions';

export interface ColorOptions extends GradientPlacement {
  /** The first and last color of a gradient, and the number of steps in between. */
  c1?: string;
  c2?: string;
  l?: number;
  /** Uses only every n-th color of the stylesheet. */
  step?: number;
  gradient?: boolean;
}

interface ColorRules {
  color: SeriesRule;
  classes: SeriesRule;
}

/** The number of colors in the stylesheet. */
const STYLED_COLORS = 14;

const inOrder: SeriesRule = (_item, index) => `fv-series fv-series-${index}`;

/**
 * Returns the rules for the colors and classes of series. If `areStyled` is true, the mode "data" leaves the color of
 * series that have classes to the stylesheet.
 */
export function getColorRules(mode: string, options: ColorOptions = {}, areStyled = false): ColorRules {
  switch (mode) {
    case 'graduated': {
      const mix = interpolateHsl(options.c1 ?? '', options.c2 ?? '');
      return { color: (_item, index) => mix(index / (options.l || 1)), classes: inOrder };
    }
    case 'class': {
      const getNumber = (index: number) =>
        String((index * (options.step || 1)) % STYLED_COLORS).padStart(2, '0');
      return {
        color: () => 'inherit',
        classes: (item, index) =>
          `${inOrder(item, index)} fv-fill${getNumber(index)} fv-stroke${getNumber(index)}`,
      };
    }
    case 'data': {
      const ownColor = defaultColor();
      return {
        color: (item, index) => (areStyled && item.classes ? 'inherit' : ownColor(item, index)),
        classes: (item, index) => [inOrder(item, index), item.classes].filter(Boolean).join(' '),
      };
    }
    default:
      return { color: defaultColor(), classes: inOrder };
  }
}
