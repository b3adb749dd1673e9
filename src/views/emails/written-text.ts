import { compact, minBy } from 'lodash-es';

/** A visible character and its place in the document. */
interface Letter {
  letter: string;
  node: Node;
  index: number;
}

/**
 * Finds what the user has written into a signature. The texts of the known signatures, without white space, tell it
 * apart. If the block contains none of them, everything in it counts as the user's own text.
 */
export function findWrittenText(block: Element, signatures: string[]): Range | undefined {
  const letters = listLetters(block);
  const text = letters.map(({ letter }) => letter).join('');
  const additions = compact(signatures.map((signature) => findAddition(text, signature)));
  const [start, end] = minBy(additions, ([from, to]) => to - from) ?? [0, text.length];
  const [first, last] = [letters[start], letters[end - 1]];
  if (start === end || !first || !last) return undefined;
  const range = block.ownerDocument.createRange();
  range.setStart(first.node, first.index);
  range.setEnd(last.node, last.index + last.letter.length);
  return range;
}

function listLetters(block: Element): Letter[] {
  const letters: Letter[] = [];
  const walker = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    for (const { 0: letter, index } of (node.textContent ?? '').matchAll(/\S/g)) {
      letters.push({ letter, node, index });
    }
  }
  return letters;
}

/** Returns where a text was inserted into another one, if it was. */
function findAddition(text: string, original: string): [start: number, end: number] | undefined {
  let start = 0;
  while (start < original.length && text[start] === original[start]) start += 1;
  const end = text.length - (original.length - start);
  return end >= start && text.endsWith(original.slice(start)) ? [start, end] : undefined;
}
