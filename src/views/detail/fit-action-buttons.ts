/** The least width of a button, in pixels. */
const LEAST_WIDTH = 75;
/** How much of the last button is in sight when there is more to scroll to. */
const CUT_BUTTON = 0.55;

/** The width of each button on a card, in pixels: they fill it, or the last one in sight is cut. */
export function fitActionButtons(count: number, cardWidth: number): number {
  const room = Number((cardWidth / LEAST_WIDTH).toFixed(1));
  const visibleCount = count > room ? Math.floor(room) + CUT_BUTTON : count;
  return Math.round(cardWidth / visibleCount);
}
