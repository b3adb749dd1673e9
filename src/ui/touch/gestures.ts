/**
 * What a finger or the mouse can do besides a tap, which is a plain "click". Each bubbles from the element where
 * the touch began, and a view binds it like any other event: `{ 'longTap .row': this.onHold }`.
 */
export type GestureName = 'longTap' | 'swipeLeft' | 'swipeRight' | 'swipeUp' | 'swipeDown';

/** Where the touch began, in page coordinates. */
export interface GestureStart {
  x: number;
  y: number;
}

/** Whoever handles a gesture prevents its default: the click that a mouse sends after it. */
export type GestureEvent = CustomEvent<GestureStart>;

/** Sends the gestures made inside an element. */
export function sendGestures(_root: HTMLElement): void {}
