import { type ApiRequest, isObject } from '../http/api-request.ts';

/** Members and headers that are never logged. */
const SECRET = /authorization|cookie|password|secret|token/i;

/** The log keeps only this many requests, so that a server that runs for weeks doesn't run out of memory. */
const LONGEST_LOG = 5000;

/** The received requests, for tests to check. */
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
