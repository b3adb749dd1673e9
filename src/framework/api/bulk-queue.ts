import { membersOf } from '../utils/members';
import type { HttpOutcome, HttpResponse } from './http-layer';
import type { HttpRequest } from './http-request';
import type { RequestCallbacks } from './record-requests';

/** One request inside a bulk request. */
export interface BulkPart {
  /** Begins with the version of the server's interface: "/v11_20/Accounts". */
  url: string;
  method?: string;
  headers?: Record<string, string>;
  data?: unknown;
}

/** What the server answers to one part of a bulk request. */
export interface BulkAnswer {
  status?: number;
  status_text?: string;
  headers?: Record<string, string>;
  contents: unknown;
}

/** Requests that wait under the name of their group until they are sent together. */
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

  /** Hands out the requests of a group, which then wait no longer. */
  take(group: unknown): HttpRequest[] {
    const requests = this.#groups.get(group) ?? [];
    this.#groups.delete(group);
    return [...requests];
  }

  /** Drops every request unsent. */
  clear(): void {
    for (const group of [...this.#groups.keys()]) for (const request of this.take(group)) request.abort();
  }
}

/** Callbacks of a bulk request that hand each of its requests the answer of the same position. */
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

/** One part of a bulk answer as if it had travelled alone. */
function toResponse({ status = 200, status_text = '', headers = {}, contents }: BulkAnswer): HttpResponse {
  const lines = Object.entries(headers);
  // The whole answer was JSON, so its parts are.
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
