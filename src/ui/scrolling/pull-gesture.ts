/** Callbacks for a pull. Distances are in pixels of content movement. */
export interface PullHandlers {
  /** Whether a touch that starts now can become a pull. */
  canPull: () => boolean;
  onPull: (distance: number) => void;
  onRelease: (distance: number) => void;
}

/** The content moves at half the speed of the finger, as if on a spring. */
const RESISTANCE = 0.5;

/** Detects when a finger pulls an element down. Leaves all other touches to the browser. */
export class PullGesture {
  readonly #handlers: PullHandlers;
  readonly #listeners = new AbortController();
  #start?: Touch;
  #isPulling = false;
  #distance = 0;

  constructor(el: HTMLElement, handlers: PullHandlers) {
    this.#handlers = handlers;
    const { signal } = this.#listeners;
    el.addEventListener('touchstart', this.#onStart, { signal, passive: true });
    // The listener can't be passive: it has to keep the browser from scrolling during a pull.
    el.addEventListener('touchmove', this.#onMove, { signal, passive: false });
    for (const end of ['touchend', 'touchcancel']) el.addEventListener(end, this.#onEnd, { signal });
  }

  readonly #onStart = ({ touches }: TouchEvent): void => {
    this.#start = touches.length === 1 && this.#handlers.canPull() ? touches[0] : undefined;
  };

  readonly #onMove = (event: TouchEvent): void => {
    const [touch] = event.touches;
    if (!this.#start || !touch) return;
    const right = touch.clientX - this.#start.clientX;
    const down = touch.clientY - this.#start.clientY;
    this.#isPulling ||= event.cancelable && down > Math.abs(right);
    if (!this.#isPulling) {
      this.#start = undefined;
      return;
    }
    event.preventDefault();
    this.#distance = Math.max(0, down * RESISTANCE);
    this.#handlers.onPull(this.#distance);
  };

  readonly #onEnd = (): void => {
    const wasPulling = this.#isPulling;
    this.#start = undefined;
    this.#isPulling = false;
    if (wasPulling) this.#handlers.onRelease(this.#distance);
  };

  destroy(): void {
    this.#listeners.abort();
  }
}
