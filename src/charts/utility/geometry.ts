/**
 * Converts angles and positions, and builds strings for SVG attributes. Angles are in degrees and
 * start at the right; as y grows downward in SVG, 90 degrees gives the point below the center, (x,
 * y + radius).
 */
export const polarToCartesian = (x: number, y: number, radius: number, degrees: number): [number, number] => [
  x + radius * Math.cos(angleToRadians(degrees)),
  y + radius * Math.sin(angleToRadians(degrees)),
];

export const angleToRadians = (degrees: number) => (degrees * Math.PI) / 180;

export const angleToDegrees = (radians: number) => (radians * 180) / Math.PI;

/** Returns the position of an element on the page. */
export function getAbsoluteXY(element: Element): { left: number; top: number } {
  // The rectangle is relative to the viewport, so the scroll offsets turn it into a position on
  // the page.
  const { left, top } = element.getBoundingClientRect();
  const { documentElement: root, body } = document;
  return { left: left + root.scrollLeft + body.scrollLeft, top: top + root.scrollTop + body.scrollTop };
}

export const translation = (x: number, y: number) => `translate(${x},${y})`;

/** Returns the path of a rounded rectangle, starting at the top edge. */
export function roundedRectangle(
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
): string {
  const corner = (across: number, down: number) => `a${radius},${radius} 0 0 1 ${across},${down}`;
  // The path starts after the corner, so the left edge is at x - radius. A width of 100 and a
  // radius of 4 leave 92 for the straight part.
  const across = width - 2 * radius;
  const down = height - 2 - 2 * radius;
  return [
    `M${x},${y}h${across}${corner(radius, radius)}`,
    `v${down}${corner(-radius, radius)}`,
    `h${-across}${corner(-radius, -radius)}`,
    `v${-down}${corner(radius, -radius)}z`,
  ].join('');
}
