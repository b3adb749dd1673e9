/**
 * Keeps the place to which the user has scrolled: an element that leaves the page forgets it, and where the page scrolls
 * as a whole the next screen begins at its top.
 */
export class ScrollMemory {
  readonly #positions = new Map<Element, number>();

  remember(screen: HTMLElement): void {
    this.#positions.clear();
    for (const area of [document.documentElement, ...screen.querySelectorAll('.scroll')]) {
      if (area.scrollTop) this.#positions.set(area, area.scrollTop);
    }
  }

  restore(): void {
    for (const [area, position] of this.#positions) area.scrollTop = position;
  }
}
