import { interpolateHsl } from 'd3-interpolate';
import { defaultColor, type SeriesRule } from '../utility/colours';
import type { GradientPlacement } from '../utility/svg-definitions';

export interface ColorOptions extends GradientPlacement {
  /** The first and the last colour of graduated ones, and the number of steps between them. */
  c1?: string;
  c2?: string;
  l?: number;
  /** Which colours of the stylesheet are used: every second one for 2. */
  step?: number;
  gradient?: boolean;
}

interface ColorRules {
  color: SeriesRule;
  classes: SeriesRule;
}

/** The stylesheet has so many colours. */
const STYLED_COLORS = 14;

const inOrder: SeriesRule = (_item, index) => `fv-series fv-series-${index}`;

/** How the colours and the classes of series are chosen. */
export function getColorRules(mode: string, options: ColorOptions = {}): ColorRules {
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
    case 'data':
      return {
        color: defaultColor(),
        classes: (item, index) => [inOrder(item, index), item.classes].filter(Boolean).join(' '),
      };
    default:
      return { color: defaultColor(), classes: inOrder };
  }
}
