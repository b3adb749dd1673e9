import type Squire from 'squire-rte';

/** The user writes above these parts of an email. */
const LOWER_PARTS = 'body > .signature, body > #replycontent';

/** Puts the cursor at the end of the text, or in an email at the end of the user's message. */
export function continueText(editor: Squire): void {
  const message = findMessageEnd(editor);
  if (!message) {
    editor.moveCursorToEnd();
    return;
  }
  const end = message.ownerDocument.createRange();
  end.selectNodeContents(message);
  end.collapse();
  editor.setSelection(end);
}

/** The last block above the signature. */
function findMessageEnd(editor: Squire): Element | null | undefined {
  return editor.getRoot().ownerDocument.querySelector(LOWER_PARTS)?.previousElementSibling;
}

/**
 * Whether a tap was on the empty space below the message or below the whole email. The browser would put the cursor
 * into the signature.
 */
export function isBelowMessage(editor: Squire, { target, clientY }: MouseEvent): boolean {
  const message = findMessageEnd(editor);
  const body = editor.getRoot();
  if (!message || target !== body || !editor.getSelection().collapsed) return false;
  const isBeside = (block: Element) => {
    const { top, bottom } = block.getBoundingClientRect();
    return top <= clientY && clientY <= bottom;
  };
  return clientY > message.getBoundingClientRect().bottom && ![...body.children].some(isBeside);
}

/** Scrolls to the cursor. The browser only does that after what it types itself, which a new line isn't. */
export function showCursor(editor: Squire): void {
  const { defaultView } = editor.getRoot().ownerDocument;
  if (!defaultView || !editor.getSelection().collapsed) return;
  const { top, bottom } = editor.getCursorPosition();
  defaultView.scrollBy(0, Math.min(top, Math.max(0, bottom - defaultView.innerHeight)));
}
