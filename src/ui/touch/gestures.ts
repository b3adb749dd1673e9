import $ from 'jquery';

/**
 * Gestures of a finger or the mouse, other than a tap, which is a normal "click". The event comes from the element
 * where the touch started, or from what has replaced it there, and a view binds it like any other:
 * `{ 'longTap .row': this.onHold }`. The browser handles vertical scrolling, unless the stylesheet sets
 * `touch-action: none`.
 */
export type GestureName = 'longTap' | 'swipeLeft' | 'swipeRight' | 'swipeUp' | 'swipeDown';

/** Where the touch started, in window coordinates. */
export interface GestureStart {
  x: number;
  y: number;
}

/**
 * A listener that handles a gesture calls `preventDefault`. That suppresses the click that can follow when the user
 * lets go, and after a long tap also the swipe. The focus stays where the listener has set it.
 */
export type GestureEvent = CustomEvent<GestureStart>;

/** Empty before the finger moves, and between touches. */
export type SwipeOrientation = '' | 'horizontal' | 'vertical';

interface Touch extends GestureStart {
  id: number;
  target: Element;
  /** When the finger came down, which the page may only hear later. */
  time: number;
}

/** Milliseconds without movement. */
const LONG_TAP_TIME = 500;
/** Distance in pixels at which a finger counts as moving. */
const MOVE_LENGTH = 5;
/** Distance in pixels at which a movement becomes a swipe. */
const SWIPE_LENGTH = 30;

/**
 * The direction of the current movement. Lists use it to distinguish a sideways swipe from scrolling. It is set once
 * per touch.
 */
export const swipeHelper = { swipeOrientation: '' as SwipeOrientation };

/** Detects gestures on the page and dispatches their events. */
export function sendGestures(): void {
  // Extensions expect it there.
  Object.assign($, { __swipeHelper: swipeHelper });
  let touch: Touch | undefined;
  let holdTimer = 0;
  let isHeld = false;
  let isTaken = false;
  let isSelecting = false;

  const send = (name: GestureName, { target, x, y }: Touch) => {
    const gesture = new CustomEvent(name, { bubbles: true, cancelable: true, detail: { x, y } });
    // A list draws its rows again when the server answers.
    const place = target.isConnected ? target : document.elementFromPoint(x, y);
    isTaken = place?.dispatchEvent(gesture) === false;
  };
  const hold = (held: Touch) => {
    isHeld = true;
    send('longTap', held);
  };
  const endTouch = () => {
    clearTimeout(holdTimer);
    touch = undefined;
    swipeHelper.swipeOrientation = '';
  };

  const { body } = document;
  body.addEventListener('pointerdown', (event) => {
    const { isPrimary, button, pointerId: id, target, clientX: x, clientY: y, timeStamp: time } = event;
    endTouch();
    isHeld = false;
    isTaken = false;
    isSelecting = false;
    if (!isPrimary || button !== 0 || !(target instanceof Element)) return;
    // Firefox would drag the link itself, not select its text.
    const link = target.closest('a');
    if (link) link.draggable = false;
    const started = { id, target, x, y, time };
    touch = started;
    holdTimer = window.setTimeout(() => hold(started), LONG_TAP_TIME);
  });
  body.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
    if (touch?.id !== pointerId || swipeHelper.swipeOrientation) return;
    const [width, height] = [Math.abs(clientX - touch.x), Math.abs(clientY - touch.y)];
    if (Math.max(width, height) <= MOVE_LENGTH) return;
    swipeHelper.swipeOrientation = width >= height ? 'horizontal' : 'vertical';
    clearTimeout(holdTimer);
  });
  body.addEventListener('pointerup', ({ pointerId, clientX, clientY, timeStamp }) => {
    if (touch?.id !== pointerId) return;
    // A busy page hears both ends of the touch before its timer.
    const isLong = timeStamp - touch.time >= LONG_TAP_TIME;
    if (isLong && !isHeld && !swipeHelper.swipeOrientation) hold(touch);
    // The mouse has selected text. That is no swipe, and no click on a link.
    if (isSelecting && getSelection()?.type === 'Range') isTaken = true;
    const isSideways = swipeHelper.swipeOrientation === 'horizontal';
    const length = isSideways ? clientX - touch.x : clientY - touch.y;
    const [back, forth] = isSideways
      ? (['swipeLeft', 'swipeRight'] as const)
      : (['swipeUp', 'swipeDown'] as const);
    if (Math.abs(length) >= SWIPE_LENGTH && !isTaken) send(length < 0 ? back : forth, touch);
    endTouch();
  });
  body.addEventListener('pointercancel', endTouch);
  document.addEventListener('selectstart', () => {
    isSelecting = touch !== undefined;
  });

  const skipTakenClick = (event: MouseEvent) => {
    // A click with a count of 0 comes from the keyboard.
    if (!isTaken || !event.detail) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('click', skipTakenClick, { capture: true });
  // The browser only reports the press of a finger when it lets go. That would move the focus.
  const keepFocus = (event: MouseEvent) => isTaken && event.preventDefault();
  window.addEventListener('mousedown', keepFocus, { capture: true });
}
