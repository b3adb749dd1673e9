import type { Node } from '../base/selections';

const MEASURING = 'tmp-text-strings';
const DOTS = '...';
/** A text that is cut shorter than this is useless. */
const SHORTEST = 30;

/** Returns the size of the letters in a drawing. Users can enlarge them. */
export const getLetterSize = (container: Node) =>
  Number.parseFloat(getComputedStyle(container.node() ?? document.body).fontSize);

/** Returns the widths of texts in a drawing. */
export function stringSetLengths(texts: readonly unknown[], container: Node, classes = ''): number[] {
  return measureTexts(texts, container, classes).map(({ width }) => width);
}

/** Returns the heights of texts in a drawing. */
export function stringSetThickness(texts: readonly unknown[], container: Node, classes = ''): number[] {
  return measureTexts(texts, container, classes).map(({ height }) => height);
}

/**
 * Returns the sizes of texts in a drawing. Writes all of them before it measures any, so that the browser calculates
 * the layout only once.
 */
export function measureTexts(
  texts: readonly unknown[],
  container: Node,
  classes = '',
): { width: number; height: number }[] {
  const group = container.append('g').attr('class', MEASURING);
  const written = new Map<string, Node>();
  const samples = texts.map((value) => {
    const text = String(value ?? '');
    const sample =
      written.get(text) ?? group.append<SVGGraphicsElement>('text').attr('class', classes).text(text);
    written.set(text, sample);
    return sample;
  });
  // Unlike the box on the screen, this one doesn't depend on the position of the drawing.
  const boxes = samples.map((sample) => sample.node()?.getBBox() ?? { width: 0, height: 0 });
  group.remove();
  return boxes;
}

export function maxStringSetLength(texts: readonly unknown[], container: Node, classes = ''): number {
  return Math.max(0, ...stringSetLengths(texts, container, classes));
}

/** Cuts a text to a width and adds an ellipsis. */
export function stringEllipsify(value: unknown, container: Node, width: number): string {
  const text = String(value ?? '');
  const sample = container.append<SVGGraphicsElement>('text').attr('class', MEASURING);
  const getWidth = (part: string) => sample.text(part).node()?.getBBox().width ?? 0;
  const fullWidth = getWidth(text);
  const dots = getWidth(DOTS);
  // Use a binary search for the longest start that fits, because labels can be long and each attempt measures text.
  const limit = Math.max(width, SHORTEST);
  const letters = Array.from(text);
  let fitting = fullWidth > limit ? 0 : letters.length;
  let tooLong = letters.length;
  while (fitting < tooLong - 1) {
    const middle = Math.floor((fitting + tooLong) / 2);
    if (getWidth(letters.slice(0, middle).join('')) + dots <= limit) fitting = middle;
    else tooLong = middle;
  }
  sample.remove();
  return fullWidth <= width ? text : letters.slice(0, fitting).join('') + DOTS;
}

/** Shortens the texts that are too wide. Measures all of them at once. */
export function ellipsifyAll(texts: readonly unknown[], container: Node, width: number): string[] {
  const boxes = measureTexts(texts, container);
  return texts.map((text, index) =>
    (boxes[index]?.width ?? 0) > width ? stringEllipsify(text, container, width) : String(text ?? ''),
  );
}

/** Returns the screen box of the first element, rounded to whole pixels unless the caller asks for the exact size. */
export function getTextBBox(
  element: Node,
  isPrecise = false,
): { width: number; height: number; top: number; left: number } {
  const { width, height, top, left } = getBox(element);
  const cut = isPrecise ? (value: number) => value : Math.trunc;
  return { width: cut(width), height: cut(height), top: cut(top), left: cut(left) };
}

export const strip = (text: string) => text.replace(/[\s&]/g, '');

/** Whether a text contains a right-to-left letter. */
export const isRTLChar = (text: string) => /[\u0591-\u07ff\ufb1d-\ufdff\ufe70-\ufefc]/.test(text);

const getBox = (element: Node) => element.node()?.getBoundingClientRect() ?? new DOMRect();
