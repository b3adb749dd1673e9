import { type BaseType, type Selection, select } from 'd3-selection';

/** An element of a drawing. */
export type Node = Selection<SVGGraphicsElement, unknown, null, undefined>;

/** The elements that a chart or model can be called with: a selection or a transition. */
export interface Drawable<Element, Datum> {
  each(draw: (this: Element, datum: Datum) => void): unknown;
}

/** Returns the child with these classes. Appends it if it doesn't exist. */
export function keepChild(
  parent: Node,
  tag: 'g' | 'defs' | 'clipPath' | 'rect' | 'text' | 'path',
  classes: string,
): Node {
  const known = parent
    .node()
    ?.querySelector<SVGGraphicsElement>(`:scope > ${tag}.${classes.replaceAll(' ', '.')}`);
  return known ? select(known) : parent.append<SVGGraphicsElement>(tag).attr('class', classes);
}

export const toNode = (element: SVGGraphicsElement): Node => select(element);

/** Makes elements work like buttons, by touch, mouse and keyboard. */
export function onPress<Element extends SVGElement, Datum, Parent extends BaseType>(
  elements: Selection<Element, Datum, Parent, unknown>,
  press: (event: Event, datum: Datum) => void,
): void {
  elements.on('click.press', press).on('keydown.press', (event: Event, datum) => {
    if (!(event instanceof KeyboardEvent && ['Enter', ' '].includes(event.key))) return;
    // Space would also scroll.
    event.preventDefault();
    press(event, datum);
  });
}

/** Sets the position and size of a rectangle. */
export function setBox<Element extends BaseType, Datum, Parent extends BaseType, Outer>(
  box: Selection<Element, Datum, Parent, Outer>,
  x: number,
  y: number,
  width: number,
  height: number,
): Selection<Element, Datum, Parent, Outer> {
  return box.attr('x', x).attr('y', y).attr('width', width).attr('height', height);
}
