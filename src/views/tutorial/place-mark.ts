import type { TutorialMark } from '../../ui/tutorial/tutorial-steps';

interface Size {
  width: number;
  height: number;
}

/** Returns the position of a mark. Its edges are relative to the window. */
export function placeMark(
  { fromRight, horizAdj = 0, vertAdj = 0 }: TutorialMark,
  control: { left: number; top: number; width: number },
  markWidth: number,
  isRtl: boolean,
): { left: number; top: number } {
  const room = control.width - markWidth;
  const isAtRight = Boolean(fromRight) !== isRtl;
  const across = isRtl ? -horizAdj : horizAdj;
  return { left: control.left + across + (isAtRight ? room : 0), top: control.top + vertAdj };
}

/**
 * Returns the position of the text: before the mark, else after it, else in the middle. It goes below the mark if
 * there is room.
 */
export function placeText(
  mark: { left: number; top: number } & Size,
  text: Size,
  window: Size,
): { left: number; top: number; align: 'left' | 'right' | 'center' } {
  const below = mark.top + mark.height;
  const top = below + text.height < window.height ? below : mark.top - text.height - 30;
  if (mark.left - text.width > 0) {
    return { left: mark.left - text.width + mark.width, top, align: 'right' };
  }
  if (mark.left + mark.width + text.width < window.width) return { left: mark.left, top, align: 'left' };
  return { left: (window.width - text.width) / 2, top, align: 'center' };
}
