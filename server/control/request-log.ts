import { type ApiRequest, isObject } from '../http/api-request.ts';

/** Members and headers that never get into the log. */
const SECRET = /authorization|cookie|password|secret|token/i;

/** As many requests are remembered, so that a server that runs for weeks doesn't fill up. */
const LONGEST_LOG = 5000;

/** What came in, for tests to look at. */
export class RequestLog {
  #requests: unknown[] = [];

  add({ method, path, query, headers, body }: ApiRequest): void {
    const seen = body instanceof FormData ? [...body.keys()] : body;
    this.#requests.push(withoutSecrets({ method, path, query, headers, body: seen }));
    if (this.#requests.length > LONGEST_LOG) this.#requests.shift();
  }

  list(): unknown[] {
    return this.#requests;
  }

  clear(): void {
    this.#requests = [];
  }
}

function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (!isObject(value)) return value;
  const members = Object.entries(value).filter(([name]) => !SECRET.test(name));
  return Object.fromEntries(members.map(([name, member]) => [name, withoutSecrets(member)]));
}
