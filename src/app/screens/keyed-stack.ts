/** Items in the order in which they came, each under a key. */
export class KeyedStack<Item> {
  // A map keeps its entries in the order in which they were put in.
  readonly #items = new Map<string, Item>();

  /** Puts an item in as the newest; an item with a known key takes its predecessor's place. */
  push(uid: string, item: Item): void {
    this.#items.set(uid, item);
  }

  get(uid: string): Item | undefined {
    return this.#items.get(uid);
  }

  getByIndex(index: number): Item | null {
    return [...this.#items.values()][index] ?? null;
  }

  count(): number {
    return this.#items.size;
  }

  isEmpty(): boolean {
    return this.#items.size === 0;
  }

  /** Removes the item of a key, the given item, or every item that passes a test. */
  remove(target: string | Item | ((item: Item, index: number) => unknown)): void {
    if (typeof target === 'string') {
      this.#items.delete(target);
      return;
    }
    const test = typeof target === 'function' ? (target as (item: Item, index: number) => unknown) : null;
    for (const [index, [uid, item]] of [...this.#items].entries()) {
      if (test ? test(item, index) : item === target) this.#items.delete(uid);
    }
  }

  /** Removes the oldest item and gives it. */
  shift(): Item | undefined {
    return this.#take(0);
  }

  /** Removes the newest item and gives it. */
  pop(): Item | undefined {
    return this.#take(-1);
  }

  #take(position: number): Item | undefined {
    const entry = [...this.#items].at(position);
    if (entry) this.#items.delete(entry[0]);
    return entry?.[1];
  }

  /** Calls the function for every item, the oldest first. */
  iterate(visit: (item: Item, index: number, uid: string) => void): void {
    for (const [index, [uid, item]] of [...this.#items].entries()) visit(item, index, uid);
  }

  clear(): void {
    this.#items.clear();
  }
}
