import { getScreenRequestTime } from '../../plugins/native-bridge';

/** Maximum time in milliseconds and distance in pixels between the taps of a double tap. */
const DOUBLE_TAP = { time: 350, distance: 20 };
/** How long the effect of a tap can take on a busy phone, in milliseconds. */
const PATIENCE = 2000;

const CONTROL = 'a, button, input, label, select, textarea';
const SCREEN = '.layout__def, dialog';
const BACK_BUTTON = '.backBtn';

interface Tap {
  x: number;
  y: number;
  time: number;
  /** When the first of several quick taps came. */
  start: number;
  /** What the user has seen there since, and from when on. */
  shown?: Element;
  shownAt: number;
  /** The element under the finger. */
  target?: Element;
  screen?: Element | null;
}

/**
 * Drops a tap that quickly follows another one, if the first tap has put something else under the finger, or has asked
 * the phone to. Otherwise a double tap could start a call that the user never asked for, or ask a question twice. On a busy
 * phone, this includes each tap from before the user saw the effect of the first one.
 */
export function dropStrayTaps(): void {
  let former: Tap | undefined;
  let pressedWith = '';
  /** Cancels the press or click of a stray tap, and returns whether it was one. */
  const cancelStray = (event: MouseEvent): boolean => {
    // Use the time of the tap itself: the first tap may have kept the page busy since then.
    const { clientX: x, clientY: y, timeStamp: time, detail } = event;
    const pointerType = event instanceof PointerEvent ? event.pointerType : pressedWith;
    const isRepeated = former && (pointerType === 'touch' || detail > 1) && isNear(former, { x, y, time });
    if (!former || !isRepeated || isUnchanged(former)) return false;
    // A third tap is as accidental as the second.
    former.time = time;
    event.preventDefault();
    return true;
  };
  const onClick = (event: MouseEvent) => {
    if (cancelStray(event)) {
      event.stopImmediatePropagation();
      return;
    }
    // Keys and scripts click without a finger. The script that opens the file chooser does so during a tap.
    if (!event.detail) return;
    const { clientX: x, clientY: y, timeStamp: time } = event;
    const target = findTarget(x, y);
    const tap: Tap = {
      x,
      y,
      time,
      start: time,
      target,
      screen: target?.closest(SCREEN),
      shown: target,
      shownAt: time,
    };
    former = tap;
    const look = () => {
      if (tap !== former || performance.now() - tap.start >= PATIENCE) return;
      if (!isShown(tap)) Object.assign(tap, { shown: findTarget(x, y), shownAt: performance.now() });
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  };
  const onPointerDown = ({ pointerType }: PointerEvent) => {
    pressedWith = pointerType;
  };
  document.addEventListener('pointerdown', onPointerDown, { capture: true });
  // A press already moves the focus to an input, and opens a list of options.
  document.addEventListener('mousedown', cancelStray, { capture: true });
  document.addEventListener('click', onClick, { capture: true });
}

function isNear(former: Tap, tap: Pick<Tap, 'x' | 'y' | 'time'>): boolean {
  const distance = Math.hypot(tap.x - former.x, tap.y - former.y);
  return distance < DOUBLE_TAP.distance && isEarly(former, tap.time);
}

/** Whether a tap is part of a double tap, or was made before the user saw what is there now. */
function isEarly(former: Tap, time: number): boolean {
  if (time - former.time < DOUBLE_TAP.time) return true;
  // Counts from the first tap: dropped ones must not prolong it, or an impatient user would never get through.
  return time - former.start < PATIENCE && (time < former.shownAt || !isShown(former));
}

/** Whether the user has already seen what is at the place of the tap now. */
function isShown({ x, y, shown }: Tap): boolean {
  const present = findTarget(x, y);
  return present === shown || Boolean(present && shown?.isEqualNode(present));
}

function findTarget(x: number, y: number): Element | undefined {
  const element = document.elementFromPoint(x, y);
  return element ? findControl(element) : undefined;
}

/** The control that an element belongs to, or the element itself. */
export const findControl = (element: Element): Element => element.closest(CONTROL) ?? element;

/** Whether the same control is still at the place of the tap, and stays there. */
function isUnchanged({ x, y, start, target, screen }: Tap): boolean {
  if (getScreenRequestTime() >= start) return false;
  const present = findTarget(x, y);
  if (present === target) return true;
  if (!present || !target) return false;
  // Two quick taps on Back are intentional.
  if (target.matches(BACK_BUTTON) && present.matches(BACK_BUTTON)) return true;
  // The screen has rendered the same control again, like a calendar when it moves on by a month.
  return Boolean(screen?.contains(present)) && present.isEqualNode(target);
}
