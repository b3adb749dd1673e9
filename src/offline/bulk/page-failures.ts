import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError, isForUser, reportLater } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { OfflineError } from '../storage/offline-error';
import type { ModuleProgress } from './download-state';

/** How often a failed page is requested again at once. */
const RETRIES = 3;

/** After so many answers to other requests, a page that is still cut off has failed. */
const MOST_ANSWERS = 3;

/** Counts the failures of the next page until it arrives, and decides how the download continues. */
export class PageFailures {
  readonly #server: Pick<ServerCalls, 'getServerTime'>;
  #count = 0;
  /** How often the server has answered another request after the page was cut off. */
  #answers = 0;

  constructor(server: Pick<ServerCalls, 'getServerTime'>) {
    this.#server = server;
  }

  /** The page has arrived, or another module is next. */
  reset(): void {
    this.#count = 0;
    this.#answers = 0;
  }

  /**
   * Called when a page couldn't be read or stored. Try it again, wait for a connection, wait until the user has signed in
   * or synced, or skip the module.
   */
  async judge(error: unknown): Promise<'retry' | 'wait' | 'hold' | { status: ModuleProgress['status'] }> {
    if (error === OfflineError.OfflineDisabledError) return 'wait';
    if (error instanceof OfflineError) return { status: `offline_error.Code:${error.code}` };
    if (isForUser(error)) {
      reportLater(error);
      return 'hold';
    }
    if (!(error instanceof HttpError)) return { status: 'unknown_error' };
    if (isConnectivityError(error)) {
      this.#count += 1;
      if (this.#count <= RETRIES) return 'retry';
      if (await this.#mayArrive(error)) return 'wait';
    }
    // A page that can't be read has the status of a success.
    return { status: error.textStatus === 'parsererror' ? 'unknown_error' : error.status };
  }

  /** Without a connection, the next module would fail too. Some pages are cut off each time, whatever the connection. */
  async #mayArrive({ status, textStatus }: HttpError): Promise<boolean> {
    if (!(await this.#isServerThere())) {
      this.#count = 0;
      return true;
    }
    this.#answers += 1;
    const isCutOff = status === 0 && textStatus !== 'timeout';
    return isCutOff && this.#answers < MOST_ANSWERS;
  }

  /** The sign-in page of a Wi-Fi, or a proxy in front of the server, may have answered in its place. */
  #isServerThere(): Promise<boolean> {
    return this.#server.getServerTime().then(
      () => true,
      () => false,
    );
  }
}
