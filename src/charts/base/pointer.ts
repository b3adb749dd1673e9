/*
 * Connects drawn elements to a chart's dispatcher and marks the one under the pointer with a
 * class. Each listener passes its event and datum through `describe`, except for mouse moves,
 * which send the raw event. The listeners of the two functions have different suffixes, so neither
 * replaces the other's on the same element.
 */
import type { Dispatch } from 'd3-dispatch';
import type { BaseType, Selection } from 'd3-selection';
import type { ElementEvents } from './chart';
import { onPress } from './selections';

/** Reports the elements that a model has drawn, and pointer events on them. Enter and Space click the focused element. */
export function tellPointer<Datum, Parent extends BaseType, Outer, Told>(
  elements: Selection<SVGGraphicsElement, Datum, Parent, Outer>,
  events: Dispatch<object, ElementEvents<Told>>,
  describe: (e: MouseEvent, datum: Datum) => Told,
): void {
  highlight(elements);
  // Drawing has no pointer event of its own, but `describe` needs one, so all elements share this
  // made-up one.
  const e = new MouseEvent('mouseover');
  elements.each(function (datum) {
    events.call('elementDraw', events, describe(e, datum), this);
  });
  elements
    .on('mouseover.tell', (e: MouseEvent, datum) =>
      events.call('elementMouseover', events, describe(e, datum)),
    )
    .on('mousemove.tell', (e: MouseEvent) => events.call('elementMousemove', events, e))
    .on('mouseout.tell', (e: MouseEvent, datum) => events.call('elementMouseout', events, describe(e, datum)))
    .call(onPress, (event, datum) => {
      event.stopPropagation();
      // A key press arrives as a KeyboardEvent, so `describe` gets a new click without a pointer
      // position instead.
      const e = event instanceof MouseEvent ? event : new MouseEvent('click');
      events.call('elementClick', events, describe(e, datum));
    })
    .on('dblclick.tell', (e: MouseEvent, datum) => {
      e.stopPropagation();
      events.call('elementDblClick', events, describe(e, datum));
    });
}

/** Highlights the element under the pointer. */
export function highlight<Datum, Parent extends BaseType, Outer>(
  elements: Selection<SVGGraphicsElement, Datum, Parent, Outer>,
): void {
  elements
    .on('mouseover.highlight', function () {
      this.classList.add('hover');
    })
    .on('mouseout.highlight', function () {
      this.classList.remove('hover');
    });
}
