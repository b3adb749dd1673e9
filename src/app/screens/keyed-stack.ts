/** A list of items with keys, in the order in which they were added. */
export class KeyedStack<Key, Item> {
  // A `Map` keeps its entries in insertion order.
  readonly #items = new Map<Key, Item>();

  /** Adds an item as the newest. An item with a known key replaces the old one in its position. */
  push(key: Key, item: Item): void {
    this.#items.set(key, item);
  }

  get(key: Key): Item | undefined {
    return this.#items.get(key);
  }

  has(item: Item): boolean {
    return [...this.#items.values()].includes(item);
  }

  count(): number {
    return this.#items.size;
  }

  remove(key: Key): void {
    this.#items.delete(key);
  }

  /** Removes and returns the oldest item. */
  shift(): Item | undefined {
    const [oldest] = this.#items;
    if (oldest) this.#items.delete(oldest[0]);
    return oldest?.[1];
  }

  /** Returns a copy of the entries, oldest first. */
  entries(): [key: Key, item: Item][] {
    return [...this.#items];
  }
}
