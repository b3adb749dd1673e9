import $ from 'jquery';

/**
 * What a finger or the mouse can do besides a tap, which is a plain "click". The event comes from the element
 * where the touch began, and a view binds it like any other: `{ 'longTap .row': this.onHold }`. Up and down the browser
 * scrolls, but where the stylesheet says `touch-action: none`.
 */
export type GestureName = 'longTap' | 'swipeLeft' | 'swipeRight' | 'swipeUp' | 'swipeDown';

/** Where the touch began, in the coordinates of the window. */
export interface GestureStart {
  x: number;
  y: number;
}

/**
 * Whoever acts on a gesture prevents its default: the click that can follow when the finger or the mouse lets go,
 * and after a long tap also the swipe.
 */
export type GestureEvent = CustomEvent<GestureStart>;

/** Empty before the finger has moved, and between touches. */
export type SwipeOrientation = '' | 'horizontal' | 'vertical';

interface Touch extends GestureStart {
  id: number;
  target: EventTarget;
}

/** Milliseconds without a move. */
const LONG_TAP_TIME = 500;
/** Pixels from which a finger counts as moving. */
const MOVE_LENGTH = 5;
/** Pixels that make a move a swipe. */
const SWIPE_LENGTH = 30;

/** Which way the finger moves: lists tell a sideways swipe from scrolling by it. Decided once in a touch. */
export const swipeHelper = { swipeOrientation: '' as SwipeOrientation };

/** Sends the gestures that are made on the page. */
export function sendGestures(): void {
  // Extensions look for it there.
  Object.assign($, { __swipeHelper: swipeHelper });
  let touch: Touch | undefined;
  let holdTimer = 0;
  let isTaken = false;

  const send = (name: GestureName, { target, x, y }: Touch) => {
    const gesture = new CustomEvent(name, { bubbles: true, cancelable: true, detail: { x, y } });
    isTaken = !target.dispatchEvent(gesture);
  };
  const endTouch = () => {
    clearTimeout(holdTimer);
    touch = undefined;
    swipeHelper.swipeOrientation = '';
  };

  const { body } = document;
  body.addEventListener('pointerdown', ({ isPrimary, button, pointerId, target, clientX, clientY }) => {
    endTouch();
    isTaken = false;
    if (!isPrimary || button !== 0 || !target) return;
    const started = { id: pointerId, target, x: clientX, y: clientY };
    touch = started;
    holdTimer = window.setTimeout(() => send('longTap', started), LONG_TAP_TIME);
  });
  body.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
    if (touch?.id !== pointerId || swipeHelper.swipeOrientation) return;
    const [width, height] = [Math.abs(clientX - touch.x), Math.abs(clientY - touch.y)];
    if (Math.max(width, height) <= MOVE_LENGTH) return;
    swipeHelper.swipeOrientation = width >= height ? 'horizontal' : 'vertical';
    clearTimeout(holdTimer);
  });
  body.addEventListener('pointerup', ({ pointerId, clientX, clientY }) => {
    if (touch?.id !== pointerId) return;
    const isSideways = swipeHelper.swipeOrientation === 'horizontal';
    const length = isSideways ? clientX - touch.x : clientY - touch.y;
    const [back, forth] = isSideways
      ? (['swipeLeft', 'swipeRight'] as const)
      : (['swipeUp', 'swipeDown'] as const);
    if (Math.abs(length) >= SWIPE_LENGTH && !isTaken) send(length < 0 ? back : forth, touch);
    endTouch();
  });
  body.addEventListener('pointercancel', endTouch);

  const skipTakenClick = (event: MouseEvent) => {
    // A click without a count comes from the keyboard.
    if (!isTaken || !event.detail) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('click', skipTakenClick, { capture: true });
}
