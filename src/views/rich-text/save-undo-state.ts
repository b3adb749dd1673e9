import type Squire from 'squire-rte';

/**
 * Saves the text and the selection for Undo. The editor does this itself when it handles a key, but a phone's keyboard
 * reports no keys. It also changes the page for a moment, which would interrupt the word that the keyboard composes. So
 * this function lets it save a copy.
 */
export function saveUndoState(editor: Squire): void {
  const root = editor.getRoot();
  // Pictures don't load again in a document that isn't shown.
  const copy = root.ownerDocument.implementation.createHTMLDocument().importNode(root, true);
  const { startContainer, startOffset, endContainer, endOffset } = editor.getSelection();
  const selection = copy.ownerDocument.createRange();
  selection.setStart(findCopy(startContainer, root, copy), startOffset);
  selection.setEnd(findCopy(endContainer, root, copy), endOffset);
  editor._root = copy;
  editor.saveUndoState(selection);
  editor._root = root;
}

function findCopy(node: Node, root: Node, copy: Node): Node {
  const { parentNode } = node;
  if (node === root || !parentNode) return copy;
  const index = [...parentNode.childNodes].indexOf(node as ChildNode);
  return findCopy(parentNode, root, copy).childNodes[index] ?? copy;
}
