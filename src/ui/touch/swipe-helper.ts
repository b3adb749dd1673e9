export type SwipeOrientation = '' | 'horizontal' | 'vertical';

/** Knows which way the finger moves, so that lists can tell a sideways swipe from scrolling. */
export const swipeHelper = {
  /** Decided once in a touch; empty before that, and between touches. */
  swipeOrientation: '' as SwipeOrientation,

  init(): void {},
};
