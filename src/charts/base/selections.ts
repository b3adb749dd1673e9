import { type BaseType, type Selection, select } from 'd3-selection';

/** One element of a drawing. */
export type Node = Selection<SVGGraphicsElement, unknown, null, undefined>;

/** What a chart or a model can be called on: a selection or a transition. */
export interface Drawable<Element, Datum> {
  each(draw: (this: Element, datum: Datum) => void): unknown;
}

/** Finds the child with these classes, and makes it as the last one when it isn't there. */
export function keepChild(parent: Node, tag: 'g' | 'defs' | 'rect' | 'text' | 'path', classes: string): Node {
  const known = parent
    .node()
    ?.querySelector<SVGGraphicsElement>(`:scope > ${tag}.${classes.replaceAll(' ', '.')}`);
  return known ? select(known) : parent.append<SVGGraphicsElement>(tag).attr('class', classes);
}

export const toNode = (element: SVGGraphicsElement): Node => select(element);

/** Lets elements be pressed like buttons: with a finger, a mouse, or a keyboard. */
export function onPress<Element extends SVGElement, Datum, Parent extends BaseType>(
  elements: Selection<Element, Datum, Parent, unknown>,
  press: (event: Event, datum: Datum) => void,
): void {
  elements.on('click.press', press).on('keydown.press', (event: Event, datum) => {
    if (event instanceof KeyboardEvent && ['Enter', ' '].includes(event.key)) press(event, datum);
  });
}

/** Places a rectangle. */
export function setBox<Element extends BaseType, Datum, Parent extends BaseType, Outer>(
  box: Selection<Element, Datum, Parent, Outer>,
  x: number,
  y: number,
  width: number,
  height: number,
): Selection<Element, Datum, Parent, Outer> {
  return box.attr('x', x).attr('y', y).attr('width', width).attr('height', height);
}
