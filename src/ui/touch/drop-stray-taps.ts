/** Milliseconds and pixels in which another tap belongs to the one before. */
const DOUBLE_TAP = { time: 350, distance: 20 };

const CONTROL = 'a, button, input, label, select, textarea';
const SCREEN = '.layout__def, dialog';
const BACK_BUTTON = '.backBtn';

interface Tap {
  x: number;
  y: number;
  time: number;
  /** What lay under the finger. */
  target?: Element;
  screen?: Element | null;
}

/**
 * Drops the taps that follow another one at once when it has brought something else under the finger: whatever stands
 * there by now, a call for example, nobody has asked for it.
 */
export function dropStrayTaps(): void {
  let former: Tap | undefined;
  const onClick = (event: PointerEvent) => {
    // The time of the tap itself: what the first has brought may have kept the page busy since.
    const { clientX: x, clientY: y, timeStamp: time, pointerType, detail } = event;
    const isRepeated = former && (pointerType === 'touch' || detail > 1) && isNear(former, { x, y, time });
    if (!former || !isRepeated || isUnchanged(former)) {
      const target = findTarget(x, y);
      former = { x, y, time, target, screen: target?.closest(SCREEN) };
      return;
    }
    // A third tap is as stray as the second.
    former.time = time;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener('click', onClick, { capture: true });
}

function isNear(former: Tap, tap: Tap): boolean {
  const distance = Math.hypot(tap.x - former.x, tap.y - former.y);
  return tap.time - former.time < DOUBLE_TAP.time && distance < DOUBLE_TAP.distance;
}

function findTarget(x: number, y: number): Element | undefined {
  const element = document.elementFromPoint(x, y);
  return element?.closest(CONTROL) ?? element ?? undefined;
}

/** Whether the same thing still lies where the tap was. */
function isUnchanged({ x, y, target, screen }: Tap): boolean {
  const present = findTarget(x, y);
  if (present === target) return true;
  if (!present || !target) return false;
  // Two steps back at once are meant.
  if (target.matches(BACK_BUTTON) && present.matches(BACK_BUTTON)) return true;
  // The screen has drawn the control again, as a calendar does that goes on by a month.
  return Boolean(screen?.contains(present)) && present.isEqualNode(target);
}
