import { isTextInput } from '../../framework/utils/browser';

/** Remembers the cursor or the selection of an input. The returned function sets it in the input's replacement. */
export function holdCursor(input: Element | null): (successor?: Element) => void {
  // Some input types, such as date inputs, have no cursor.
  const {
    selectionStart: start = null,
    selectionEnd: end = null,
    value = '',
  } = isTextInput(input) ? input : {};
  // What the user types replaces everything that was selected, also if the text has changed since.
  const isSelectedToEnd = start !== end && end === value.length;
  return (successor) => {
    if (end === null || !value || !isTextInput(successor)) return;
    successor.setSelectionRange(start, isSelectedToEnd ? successor.value.length : end);
  };
}
