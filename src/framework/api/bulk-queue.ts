import { membersOf } from '../utils/members';
import type { HttpOutcome, HttpResponse } from './http-layer';
import type { HttpRequest } from './http-request';
import type { RequestCallbacks } from './record-requests';

/** One request inside a bulk request. */
export interface BulkPart {
  /** Starts with the version of the REST interface: "/v11_20/Accounts". */
  url: string;
  method?: string;
  headers?: Record<string, string>;
  data?: unknown;
}

/** The server's answer to one part of a bulk request. */
export interface BulkAnswer {
  status?: number;
  status_text?: string;
  headers?: Record<string, string>;
  contents: unknown;
}

/** Queues requests by group name until they are sent together. */
export class BulkQueue {
  readonly #groups = new Map<unknown, Set<HttpRequest>>();

  add(group: unknown, request: HttpRequest): void {
    const requests = this.#groups.get(group) ?? new Set();
    this.#groups.set(group, requests.add(request));
    request.stop = () => {
      requests.delete(request);
      request.settle({ textStatus: 'abort', errorThrown: 'abort' });
    };
  }

  /** Removes the requests of a group from the queue and returns them. */
  take(group: unknown): HttpRequest[] {
    const requests = this.#groups.get(group) ?? [];
    this.#groups.delete(group);
    return [...requests];
  }

  /** Drops all queued requests without sending them. */
  clear(): void {
    for (const group of [...this.#groups.keys()]) for (const request of this.take(group)) request.abort();
  }
}

/** Callbacks for a bulk request that pass each part of the answer to the request at the same position. */
export function shareAnswers(requests: HttpRequest[]): RequestCallbacks<BulkAnswer[]> {
  const settle = (index: number, response: HttpRequest['xhr'], outcome: HttpOutcome) => {
    const request = requests[index];
    if (!request || request.aborted) return;
    request.xhr = response;
    request.settle(outcome);
  };
  return {
    success(answers) {
      for (const index of requests.keys()) {
        const answer = answers?.[index] ?? { status: 0, contents: { error: 'no_answer' } };
        settle(index, toResponse(answer), toOutcome(answer));
      }
    },
    error({ request, textStatus, errorThrown }) {
      for (const index of requests.keys()) settle(index, request.xhr, { textStatus, errorThrown });
    },
  };
}

function toOutcome({ contents, status_text: errorThrown = '' }: BulkAnswer): HttpOutcome {
  if (membersOf(contents).error) return { textStatus: 'error', errorThrown };
  return { textStatus: 'success', answer: contents };
}

/** Turns one part of a bulk answer into the response that the request would have got on its own. */
function toResponse({ status = 200, status_text = '', headers = {}, contents }: BulkAnswer): HttpResponse {
  const lines = Object.entries(headers);
  // The bulk answer was JSON, so its parts are too.
  if (status) lines.push(['Content-Type', 'application/json']);
  return {
    readyState: 4,
    status,
    statusText: status_text,
    responseText: typeof contents === 'string' ? contents : JSON.stringify(contents),
    getResponseHeader: (name) =>
      lines.find(([header]) => header.toLowerCase() === name.toLowerCase())?.[1] ?? null,
    getAllResponseHeaders: () => lines.map(([name, value]) => `${name}: ${value}\n`).join(''),
  };
}
