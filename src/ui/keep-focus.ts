const CONTROLS = 'a[href], button, input, select, textarea';

/**
 * Renders an element again. If a control in it had the focus, its replacement gets the focus and the cursor position.
 */
export function keepFocus($element: JQuery, draw: () => void): void {
  const active = document.activeElement ?? document.body;
  const place = $element.get(0)?.contains(active) ? $element.find(CONTROLS).index(active) : -1;
  const cursor = isTextInput(active) ? active.selectionEnd : null;
  draw();
  if (place < 0) return;
  const successor = $element.find(CONTROLS).eq(place).trigger('focus').get(0);
  // Some input types, such as date inputs, have no cursor.
  if (cursor !== null && isTextInput(successor)) successor.setSelectionRange(cursor, cursor);
}

function isTextInput(element?: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}
