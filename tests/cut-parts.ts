/**
 * Finds what doesn't fit on the screen: numbers in two lines, texts and values that are cut without "…", and controls
 * that can't be reached by scrolling. Runs in the page.
 */
export function findCutParts(): string[] {
  const CONTROLS = 'a[href], button, input, select, textarea';
  /** Charts shorten their own texts. An activity in the calendar is as high as it is long, and leaves out whole lines. */
  const LEFT_OUT = 'select, textarea, script, style, svg, .timeline__place';

  /** Rows that the browser lays out later don't have their size yet. */
  const isSeen = (element: Element) =>
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true, contentVisibilityAuto: true });
  const describe = (element: Element) => `${element.localName}.${[...element.classList].join('.')}`;

  /** Whether a part of the box can't be seen, not even by scrolling. An ellipsis may take the place of a text's end. */
  const isCut = (box: DOMRect, element: Element, isText: boolean): boolean => {
    // The box of a line is higher than its letters.
    const spare = isText ? box.height / 5 : 1;
    let canScrollX = false;
    let canScrollY = false;
    let isSameLine = isText;
    for (let each = isText ? element : element.parentElement; each; each = each.parentElement) {
      const { display, overflowX, overflowY, textOverflow, webkitLineClamp, clipPath } =
        getComputedStyle(each);
      // Only for screen readers.
      if (clipPath !== 'none') return false;
      if (/^(inline|contents)$/.test(display)) continue;
      const isPage = each === document.documentElement;
      const { left, top, width } = isPage ? new DOMRect() : each.getBoundingClientRect();
      const start = left + each.clientLeft;
      // The page's own measures are whole pixels.
      const rounding = isPage || !(each instanceof HTMLElement) ? 0 : width - each.offsetWidth;
      const isWide = box.left < start - 1 || box.right > start + each.clientWidth + rounding + 1;
      const isHigh =
        box.top < top + each.clientTop - spare ||
        box.bottom > top + each.clientTop + each.clientHeight + spare;
      // Only tables are meant to scroll sideways. Other screens would do it by accident.
      const isScreen = each.matches('.scroll:not(:has(> table))');
      if (isWide && !canScrollX && (isPage || isScreen || /hidden|clip/.test(overflowX))) {
        return !(isSameLine && textOverflow === 'ellipsis');
      }
      if (isHigh && !canScrollY && (isPage || /hidden|clip/.test(overflowY))) {
        return !(isSameLine && webkitLineClamp !== 'none');
      }
      canScrollX ||= /auto|scroll/.test(overflowX);
      canScrollY ||= /auto|scroll/.test(overflowY);
      isSameLine &&= display.startsWith('inline');
    }
    return false;
  };

  const found: string[] = [];
  const range = document.createRange();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode;
    const { parentElement: parent, textContent } = text;
    if (!textContent?.trim() || !parent || !isSeen(parent) || parent.closest(LEFT_OUT)) continue;
    for (const { index, 0: number } of textContent.matchAll(/[-–]?[€$£]?\d([\d.,]*\d)?/g)) {
      range.setStart(text, index);
      range.setEnd(text, index + number.length);
      const lines = new Set([...range.getClientRects()].map(({ top }) => Math.round(top)));
      if (lines.size > 1) found.push(`in two lines: ${number} (${describe(parent)})`);
    }
    range.selectNodeContents(text);
    const boxes = [...range.getClientRects()].filter(({ width }) => width);
    if (boxes.some((box) => isCut(box, parent, true)))
      found.push(`cut: ${textContent} (${describe(parent)})`);
  }

  for (const control of document.querySelectorAll(CONTROLS)) {
    const box = control.getBoundingClientRect();
    if (!box.width || !isSeen(control)) continue;
    if (isCut(box, control, false)) found.push(`out of reach: ${control.textContent} (${describe(control)})`);
    if (!(control instanceof HTMLInputElement) || control.scrollWidth <= control.clientWidth + 1) continue;
    const isNumber = /^[\d.,]+$/.test(control.value);
    if (isNumber || getComputedStyle(control).textOverflow !== 'ellipsis') {
      found.push(`cut: ${control.value} (${describe(control)})`);
    }
  }
  return found;
}
