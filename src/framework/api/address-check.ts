import { HttpError } from './http-error';

/** What the server says at an address of its REST interface. */
export type AddressState = 'known' | 'unknown' | 'unclear';

interface Questions {
  /** Sends a request that every server answers. */
  ask: (url: string) => Promise<unknown>;
  /** Finds the URL of the same request at the address that the next sign-in would use. */
  findNewUrl: () => Promise<string | undefined>;
}

/**
 * After an update, a server may no longer know the address of its old REST version. Then it finds nothing there, neither
 * records nor anything else. This tells such an answer from one about a missing record.
 */
export class AddressCheck {
  readonly #questions: Questions;
  #running?: { url: string; state: Promise<AddressState> };

  constructor(questions: Questions) {
    this.#questions = questions;
  }

  /** Asks once for requests that fail together, but again for each later one: the server may just have been updated. */
  check(url: string): Promise<AddressState> {
    if (this.#running?.url !== url) this.#running = { url, state: this.#check(url) };
    return this.#running.state;
  }

  async #check(url: string): Promise<AddressState> {
    const answer = await this.#ask(url);
    const state = answer === 'page' ? await this.#judgePage(url) : answer;
    if (this.#running?.url === url) this.#running = undefined;
    return state;
  }

  #ask(url: string): Promise<AddressState | 'page'> {
    return this.#questions.ask(url).then(() => 'known', judge);
  }

  /**
   * The web server of the CRM has such a page for addresses that are gone, but a Wi-Fi or a server in maintenance can show
   * one, too. So the address only counts as gone if the CRM already answers at another one.
   */
  async #judgePage(url: string): Promise<AddressState> {
    const newUrl = await this.#questions.findNewUrl().catch(() => undefined);
    const hasMoved = newUrl && newUrl !== url && (await this.#ask(newUrl)) === 'known';
    return hasMoved ? 'unknown' : 'unclear';
  }
}

/** A server that refuses the request, for example because the session has expired, still knows the address. */
function judge(error: unknown): AddressState | 'page' {
  if (!(error instanceof HttpError)) return 'unclear';
  if (error.isRefusal) return error.isGone ? 'unknown' : 'known';
  return error.status === 404 ? 'page' : 'unclear';
}
