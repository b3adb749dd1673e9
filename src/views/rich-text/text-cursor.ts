import type Squire from 'squire-rte';

/** The user writes above these parts of an email. */
const LOWER_PARTS = 'body > .signature, body > #replycontent';

/** The editor puts this invisible character where a format starts or ends. */
const PLACEHOLDER = '\u200B';

/** Puts the cursor at the end of the text, or in an email at the end of the user's message. */
export function continueText(editor: Squire): void {
  const message = findMessageEnd(editor);
  if (!message) {
    editor.moveCursorToEnd();
    return;
  }
  editor.setSelection(findTextEnd(message));
}

/**
 * The end of the last line, inside its innermost element. Directly behind a block or a line break, the browser would
 * double the first letter of a word that the keyboard composes.
 */
function findTextEnd(block: Element): Range {
  let last: Node = block;
  while (last.lastChild && last.nodeName !== 'TABLE') last = last.lastChild;
  const end = block.ownerDocument.createRange();
  if (last.nodeName === 'BR') end.setStartBefore(last);
  else if (['IMG', 'TABLE'].includes(last.nodeName)) end.setStartAfter(last);
  else end.selectNodeContents(last);
  end.collapse();
  return end;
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

/**
 * A new line starts with the formats at the cursor. Before each one, the editor looks for a link that the user has just
 * typed. Without text at the cursor, it would go back into a word whose format the user has switched off.
 */
export function keepFormatsOff(editor: Squire): void {
  const splitBlock = editor.splitBlock.bind(editor);
  const { addLinks } = editor._config;
  editor.splitBlock = (isLineBreak, range = editor.getSelection()) => {
    const { startContainer, startOffset } = range;
    const isText = startContainer.nodeType === Node.TEXT_NODE;
    const before = isText ? startContainer.textContent?.slice(0, startOffset) : '';
    editor._config.addLinks = addLinks && before?.replace(PLACEHOLDER, '') !== '';
    splitBlock(isLineBreak, range);
    editor._config.addLinks = addLinks;
    return editor;
  };
}
