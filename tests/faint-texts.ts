/**
 * Finds texts in the page's drawings that hardly stand out from the shape beneath them, or from the page. Runs in the
 * page, next to axe.
 */
export function findFaintTexts(): string[] {
  // axe must already be loaded in the page, as its functions are taken from the window.
  const { Color, getContrast } = Reflect.get(window, 'axe').commons.color;
  const parse = (text: string) => {
    const color = new Color();
    color.parseString(text);
    return color;
  };
  const isPainted = (element: SVGElement) => {
    const { fill, fillOpacity } = getComputedStyle(element);
    const isVisible = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    return isVisible && fill !== 'none' && fillOpacity !== '0' && parse(fill).alpha !== 0;
  };
  // SVG paints in document order, so only shapes that come before a text can lie beneath it.
  const isBefore = (one: Node, other: Node) =>
    one.compareDocumentPosition(other) === Node.DOCUMENT_POSITION_FOLLOWING;
  // Climbs to the nearest ancestor with a background of its own, and takes white if there is none.
  const getPageColor = (element: Element | null): string => {
    if (!element) return 'white';
    const { backgroundColor } = getComputedStyle(element);
    return parse(backgroundColor).alpha === 0 ? getPageColor(element.parentElement) : backgroundColor;
  };

  const isFaint = (text: SVGTextElement) => {
    const drawing = text.ownerSVGElement;
    const all = drawing?.querySelectorAll<SVGGeometryElement>('path, rect, circle, ellipse, polygon') ?? [];
    const shapes = [...all].filter((each) => isBefore(each, text) && isPainted(each));
    // Checks letter by letter, because a long label can start on a shape and end on the page.
    const letters = Array.from({ length: text.getNumberOfChars() }, (_, index) =>
      text.getExtentOfChar(index),
    );
    return letters.some(({ x, y, width, height }) => {
      // Takes the centre of the letter to screen coordinates, and from there into each shape's own
      // system, as their transforms can differ. The last shape hit is the topmost.
      const centre = new DOMPoint(x + width / 2, y + height / 2).matrixTransform(text.getScreenCTM() ?? {});
      const ground = shapes.findLast((shape) =>
        shape.isPointInFill(centre.matrixTransform(shape.getScreenCTM()?.inverse())),
      );
      const color = parse(ground ? getComputedStyle(ground).fill : getPageColor(drawing));
      const { red, green, blue } = color;
      // The greys that charts write on coloured shapes.
      const isColored = Math.max(red, green, blue) - Math.min(red, green, blue) > 32;
      // Red 200, green 60, blue 60 has a spread of 140 and needs a contrast of 3, while an even
      // grey needs 4.5. The negated comparison also reports a contrast that is NaN.
      return !(getContrast(color, parse(getComputedStyle(text).fill)) >= (isColored ? 3 : 4.5));
    });
  };
  const texts = [...document.querySelectorAll<SVGTextElement>('svg text')];
  return texts.filter((text) => isPainted(text) && isFaint(text)).map(({ textContent }) => textContent);
}
