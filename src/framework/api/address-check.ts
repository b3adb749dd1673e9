import { HttpError } from './http-error';

/** What the server says at an address of its REST interface. */
export type AddressState = 'known' | 'unknown' | 'unclear';

/** Milliseconds for which an answer counts for other requests, too. */
const VALIDITY = 10_000;

/**
 * After an update, a server may no longer know the address of its old REST version. Then it finds nothing there, neither
 * records nor anything else. This tells such an answer from one about a missing record.
 */
export class AddressCheck {
  readonly #ask: (url: string) => Promise<unknown>;
  #running?: { url: string; state: Promise<AddressState> };
  #lastKnown = { url: '', time: 0 };

  /** `ask` sends a request that every server answers. */
  constructor(ask: (url: string) => Promise<unknown>) {
    this.#ask = ask;
  }

  check(url: string): Promise<AddressState> {
    const { url: knownUrl, time } = this.#lastKnown;
    // The clock may have been set back. Other clocks stop while the phone sleeps.
    if (url === knownUrl && Math.abs(Date.now() - time) < VALIDITY) return Promise.resolve('known');
    if (this.#running?.url !== url) this.#running = { url, state: this.#check(url) };
    return this.#running.state;
  }

  async #check(url: string): Promise<AddressState> {
    const state = await this.#ask(url).then(() => 'known' as const, judge);
    if (state === 'known') this.#lastKnown = { url, time: Date.now() };
    if (this.#running?.url === url) this.#running = undefined;
    return state;
  }
}

/** A server that refuses the request, for example because the session has expired, still knows the address. */
function judge(error: unknown): AddressState {
  if (!(error instanceof HttpError) || !error.isRefusal) return 'unclear';
  return error.isGone ? 'unknown' : 'known';
}
