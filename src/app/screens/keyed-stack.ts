/** Items in the order in which they came, each under a key. */
export class KeyedStack<Item> {
  // A map keeps its entries in the order in which they were put in.
  readonly #items = new Map<string, Item>();

  /** Puts an item in as the newest; an item with a known key takes its predecessor's place. */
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

  /** Removes the oldest item and gives it. */
  shift(): Item | undefined {
    const [oldest] = this.#items;
    if (oldest) this.#items.delete(oldest[0]);
    return oldest?.[1];
  }

  /** The keys and their items, the oldest first, as they are now. */
  entries(): [key: string, item: Item][] {
    return [...this.#items];
  }
}
