/**
 * Remembers the scroll position. An element that is removed from the page loses it, and where the whole page scrolls,
 * the next screen starts at the top.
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
