/** A list of items with keys, in the order in which they were added. */
export class KeyedStack<Item> {
  // A `Map` keeps its entries in insertion order.
  readonly #items = new Map<string, Item>();

  /** Adds an item as the newest. An item with a known key replaces the old one in its position. */
  push(key: string, item: Item): void {
    this.#items.set(key, item);
  }

  get(key: string): Item | undefined {
    return this.#items.get(key);
  }

  has(item: Item): boolean {
    return [...this.#items.values()].includes(item);
  }

  count(): number {
    return this.#items.size;
  }

  remove(key: string): void {
    this.#items.delete(key);
  }

  /** Removes and returns the oldest item. */
  shift(): Item | undefined {
    const [oldest] = this.#items;
    if (oldest) this.#items.delete(oldest[0]);
    return oldest?.[1];
  }

  /** Returns a copy of the entries, oldest first. */
  entries(): [key: string, item: Item][] {
    return [...this.#items];
  }
}
