const CONTROLS = 'a[href], button, input, select, textarea';

/** Draws an element anew. The control in use gives way to its successor, with the cursor in the same place. */
export function keepFocus($element: JQuery, draw: () => void): void {
  const active = document.activeElement ?? document.body;
  const place = $element.get(0)?.contains(active) ? $element.find(CONTROLS).index(active) : -1;
  const cursor = isTextInput(active) ? active.selectionEnd : null;
  draw();
  if (place < 0) return;
  const successor = $element.find(CONTROLS).eq(place).trigger('focus').get(0);
  // Some types of inputs, such as those for dates, have no cursor.
  if (cursor !== null && isTextInput(successor)) successor.setSelectionRange(cursor, cursor);
}

function isTextInput(element?: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}
