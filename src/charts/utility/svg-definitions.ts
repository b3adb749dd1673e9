/*
 * Adds gradients, a shadow filter and hatch masks to an SVG's definitions, and returns the
 * references by which shapes use them. The two color functions derive shades from one fill, turn
 * them into stops, and `appendGradient` writes each key of a stop as an attribute. `defineOnce`
 * looks for the id under `definitions` before it creates anything, so the elements there are the
 * only memory between calls.
 */
import { color } from 'd3-color';
import type { Node } from '../base/selections';

type Stop = Record<string, string | number>;

export interface GradientPlacement {
  orientation?: 'horizontal' | 'vertical';
  position?: 'middle' | 'end';
}

interface RadialPlacement {
  /** Center and radius. */
  x: number;
  y: number;
  r: number;
  /** The position where the lighter color ends. */
  s: string | number;
  /** The units of the numbers. */
  u: string;
}

/** Creates a linear gradient if it doesn't exist yet, and returns its fill value. */
export function colorLinearGradient(
  _series: unknown,
  id: string | number,
  placement: GradientPlacement,
  fill: string,
  definitions: Node,
): string {
  const [dark, bright] = shade(fill);
  // With 'middle', both edges are dark and the center is bright. Any other position, or none, runs
  // from dark through the plain fill at 50% to bright.
  const shades: [offset: string, shade: string][] =
    placement.position === 'middle'
      ? [
          ['0%', dark],
          ['20%', fill],
          ['50%', bright],
          ['80%', fill],
          ['100%', dark],
        ]
      : [
          ['0%', dark],
          ['50%', fill],
          ['100%', bright],
        ];
  // Only the id decides whether a gradient exists: a second call with id 3 returns
  // `url(#lg_gradient_3)` with the first call's colors, even if its fill differs.
  return defineOnce(`lg_gradient_${id}`, definitions, (name) =>
    createLinearGradient(name, placement, definitions, shades.map(toStop)),
  );
}

export function createLinearGradient(
  id: string,
  { orientation }: GradientPlacement,
  definitions: Node,
  stops: Stop[],
): void {
  // The vector ends at (0%, 100%) for 'horizontal', so the colors change from top to bottom.
  // Otherwise, also without an orientation, it ends at (100%, 0%) and they change from left to
  // right.
  const isHorizontal = orientation === 'horizontal';
  appendGradient('linearGradient', definitions, stops, {
    id,
    x1: '0%',
    y1: '0%',
    x2: isHorizontal ? '0%' : '100%',
    y2: isHorizontal ? '100%' : '0%',
    spreadMethod: 'pad',
  });
}

/** Creates a radial gradient if it doesn't exist yet, and returns its fill value. */
export function colorRadialGradient(
  _series: unknown,
  id: string | number,
  placement: RadialPlacement,
  fill: string,
  definitions: Node,
): string {
  const [dark, bright] = shade(fill);
  // Stops must be in ascending order. From the center to `s` the color is evenly bright, then it
  // darkens up to the radius.
  const stops = [toStop([placement.s, bright]), toStop(['100%', dark])];
  return defineOnce(`rg_gradient_${id}`, definitions, (name) =>
    createRadialGradient(name, placement, definitions, stops),
  );
}

export function createRadialGradient(
  id: string,
  { x: cx, y: cy, r, u: gradientUnits }: RadialPlacement,
  definitions: Node,
  stops: Stop[],
): void {
  appendGradient('radialGradient', definitions, stops, {
    id,
    r,
    cx,
    cy,
    gradientUnits,
    spreadMethod: 'pad',
  });
}

/** Creates the shadow filter for menus if it doesn't exist yet, and returns its reference. */
export function dropShadow(
  id: string,
  definitions: Node,
  { height = '130%', offset = 2, blur = 1 }: { height?: string; offset?: number; blur?: number } = {},
): string {
  return defineOnce(id, definitions, () => {
    const filter = definitions.append('filter').attr('id', id).attr('height', height);
    filter
      .append('feOffset')
      .attr('in', 'SourceGraphic')
      .attr('result', 'offsetBlur')
      .attr('dx', offset)
      .attr('dy', offset);
    // Each row keeps just its own channel, so the shadow has the colors of the graphic.
    filter
      .append('feColorMatrix')
      .attr('in', 'offsetBlur')
      .attr('result', 'matrixOut')
      .attr('type', 'matrix')
      .attr('values', '1 0 0 0 0  0 1 0 0 0  0 0 1 0 0  0 0 0 1 0');
    filter
      .append('feGaussianBlur')
      .attr('in', 'matrixOut')
      .attr('result', 'blurOut')
      .attr('stdDeviation', blur);
    const merge = filter.append('feMerge');
    // Without `in`, this node takes the preceding result, the blur. Later nodes are painted on
    // top, so the graphic must come second to cover its shadow.
    merge.append('feMergeNode');
    merge.append('feMergeNode').attr('in', 'SourceGraphic');
  });
}

/** Adds a hatch pattern and a mask that applies it to a shape. */
export function createTexture(definitions: Node, id: string | number, x = 0, y = -1): string {
  // The short strokes at two corners of the 8 by 8 tile continue the diagonal across its edges.
  definitions
    .append('pattern')
    .attr('id', `fv-diagonalHatch-${id}`)
    .attr('patternUnits', 'userSpaceOnUse')
    .attr('width', 8)
    .attr('height', 8)
    .append('path')
    .attr('class', 'texture-line')
    .attr('d', 'M-1,1 l2,-2 M0,8 l8,-8 M7,9 l1,-1')
    .attr('stroke', '#fff')
    .attr('stroke-linecap', 'square');
  definitions
    .append('mask')
    .attr('id', `fv-textureMask-${id}`)
    .attr('x', 0)
    .attr('y', 0)
    .attr('width', '100%')
    .attr('height', '100%')
    .append('rect')
    .attr('x', x || 0)
    .attr('y', y || -1)
    .attr('width', '100%')
    .attr('height', '100%')
    .attr('fill', `url(#fv-diagonalHatch-${id})`);
  // This is the bare fragment, without the `url(...)` that the gradient and shadow functions
  // return.
  return `#fv-textureMask-${id}`;
}

function appendGradient(
  tag: 'linearGradient' | 'radialGradient',
  definitions: Node,
  stops: Stop[],
  attributes: Record<string, string | number>,
): void {
  const gradient = definitions.append(tag);
  for (const [name, value] of Object.entries(attributes)) gradient.attr(name, value);
  for (const stop of stops) {
    const element = gradient.append('stop');
    for (const [name, value] of Object.entries(stop)) element.attr(name, value);
  }
}

function defineOnce(id: string, definitions: Node, define: (id: string) => void): string {
  // Escaping matters because an id such as "a.b" would otherwise select an element "a" with the
  // class "b".
  if (!definitions.node()?.querySelector(`#${CSS.escape(id)}`)) define(id);
  return `url(#${id})`;
}

const toStop = ([offset, shade]: [offset: string | number, shade: string]): Stop => ({
  offset,
  'stop-color': shade,
  'stop-opacity': 1,
});

/** Returns a darker and a brighter shade of a color. Values that aren't colors ("inherit") stay unchanged. */
function shade(fill: string): [dark: string, bright: string] {
  const known = color(fill);
  return [known?.darker().toString() ?? fill, known?.brighter().toString() ?? fill];
}
