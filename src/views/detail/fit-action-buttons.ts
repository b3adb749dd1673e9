/** Minimum width of a button, in pixels. */
const LEAST_WIDTH = 75;
/** The visible part of the last button if the user can scroll to more. */
const CUT_BUTTON = 0.55;

/**
 * Calculates the width of each button on a card, in pixels. The buttons fill the card, or the last visible one is cut
 * off to show that there are more.
 */
export function fitActionButtons(count: number, cardWidth: number): number {
  const room = Number((cardWidth / LEAST_WIDTH).toFixed(1));
  const visibleCount = count > room ? Math.floor(room) + CUT_BUTTON : count;
  return Math.round(cardWidth / visibleCount);
}
