type Point = [x: number, y: number];

/** A simulated finger that touches an element at a point and moves from there. */
export class Finger {
  readonly #element: Element;
  #x = 0;
  #y = 0;
  #start = 0;

  constructor(element: Element, [x, y]: Point = [100, 100]) {
    this.#element = element;
    this.#send('pointerdown', x, y);
  }

  /** Moves by this many pixels. */
  move(x: number, y: number): this {
    return this.#send('pointermove', this.#x + x, this.#y + y);
  }

  /** The page can hear of it late: `time` says how many milliseconds the finger has really stayed. */
  lift(time?: number): this {
    return this.#send('pointerup', this.#x, this.#y, time);
  }

  cancel(): this {
    return this.#send('pointercancel', this.#x, this.#y);
  }

  #send(type: string, clientX: number, clientY: number, time?: number): this {
    [this.#x, this.#y] = [clientX, clientY];
    const options = { bubbles: true, cancelable: true, isPrimary: true, pointerId: 1, clientX, clientY };
    const event = new PointerEvent(type, options);
    if (time !== undefined) Object.defineProperty(event, 'timeStamp', { value: this.#start + time });
    else if (type === 'pointerdown') this.#start = event.timeStamp;
    // A page that has drawn the element again hears of the finger from what is there now.
    (this.#element.isConnected ? this.#element : document.body).dispatchEvent(event);
    return this;
  }
}
