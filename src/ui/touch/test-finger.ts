type Point = [x: number, y: number];

/** A simulated finger that touches an element at a point and moves from there. */
export class Finger {
  readonly #element: Element;
  #x = 0;
  #y = 0;

  constructor(element: Element, [x, y]: Point = [100, 100]) {
    this.#element = element;
    this.#send('pointerdown', x, y);
  }

  /** Moves by this many pixels. */
  move(x: number, y: number): this {
    return this.#send('pointermove', this.#x + x, this.#y + y);
  }

  lift(): this {
    return this.#send('pointerup', this.#x, this.#y);
  }

  cancel(): this {
    return this.#send('pointercancel', this.#x, this.#y);
  }

  #send(type: string, clientX: number, clientY: number): this {
    [this.#x, this.#y] = [clientX, clientY];
    const options = { bubbles: true, cancelable: true, isPrimary: true, pointerId: 1, clientX, clientY };
    this.#element.dispatchEvent(new PointerEvent(type, options));
    return this;
  }
}
