import type { Node } from '../base/selections';

const MEASURING = 'tmp-text-strings';
const DOTS = '...';
/** Shorter than this, a text says nothing any more. */
const SHORTEST = 30;

/** The widths that texts take in a drawing. */
export function stringSetLengths(texts: readonly unknown[], container: Node, classes = ''): number[] {
  return measureTexts(texts, container, classes).map(({ width }) => width);
}

/** The heights that texts take in a drawing. */
export function stringSetThickness(texts: readonly unknown[], container: Node, classes = ''): number[] {
  return measureTexts(texts, container, classes).map(({ height }) => height);
}

/** The sizes that texts take in a drawing. They are written before any is read, so the page is laid out once. */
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
  // Unlike the box on the screen, this one doesn't depend on where the drawing is.
  const boxes = samples.map((sample) => sample.node()?.getBBox() ?? { width: 0, height: 0 });
  group.remove();
  return boxes;
}

export function maxStringSetLength(texts: readonly unknown[], container: Node, classes = ''): number {
  return Math.max(0, ...stringSetLengths(texts, container, classes));
}

/** Cuts a text to a width, with dots at its end. */
export function stringEllipsify(value: unknown, container: Node, width: number): string {
  const text = String(value ?? '');
  const sample = container.append<SVGGraphicsElement>('text').attr('class', MEASURING);
  const getWidth = (part: string) => sample.text(part).node()?.getBBox().width ?? 0;
  const fullWidth = getWidth(text);
  const dots = getWidth(DOTS);
  // The longest beginning that fits, found by halving: labels can be long, and each try measures text.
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

/** Cuts the texts that are too wide. All are measured at once. */
export function ellipsifyAll(texts: readonly unknown[], container: Node, width: number): string[] {
  const boxes = measureTexts(texts, container);
  return texts.map((text, index) =>
    (boxes[index]?.width ?? 0) > width ? stringEllipsify(text, container, width) : String(text ?? ''),
  );
}

/** The box of the first element on the screen, in whole pixels unless it has to be precise. */
export function getTextBBox(
  element: Node,
  isPrecise = false,
): { width: number; height: number; top: number; left: number } {
  const { width, height, top, left } = getBox(element);
  const cut = isPrecise ? (value: number) => value : Math.trunc;
  return { width: cut(width), height: cut(height), top: cut(top), left: cut(left) };
}

export const strip = (text: string) => text.replace(/[\s&]/g, '');

/** Whether a text holds a letter that is written from right to left. */
export const isRTLChar = (text: string) => /[\u0591-\u07ff\ufb1d-\ufdff\ufe70-\ufefc]/.test(text);

const getBox = (element: Node) => element.node()?.getBoundingClientRect() ?? new DOMRect();
