/** Finds the line of the caret in an input. A copy of the input's text, with at least one more character, tells where. */
export function findCaret(copy: Element, position: number): DOMRect {
  const range = document.createRange();
  const texts = document.createTreeWalker(copy, NodeFilter.SHOW_TEXT);
  let start = position;
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const { length } = text.textContent ?? '';
    if (start < length) {
      range.setStart(text, start);
      range.setEnd(text, start + 1);
      break;
    }
    start -= length;
  }
  return range.getBoundingClientRect();
}
