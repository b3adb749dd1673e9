import { createSampleServer, listen, type SampleServerOptions } from './index.ts';
import type { SampleRecord } from './module-definition.ts';

export interface TestAnswer {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: tests read answers of many shapes
  body: any;
  headers: Headers;
}

export interface TestRequest {
  query?: Record<string, unknown>;
  body?: unknown;
  headers?: Record<string, string>;
}

/** A client, signed in or not. `send('GET Accounts/1')` sends a whole request. */
export class TestClient {
  readonly #base: string;
  readonly tokens: Record<string, string>;

  constructor(base: string, tokens: Record<string, string> = {}) {
    this.#base = base;
    this.tokens = tokens;
  }

  async send(line: string, { query = {}, body, headers = {} }: TestRequest = {}): Promise<TestAnswer> {
    const [method, path] = line.split(' ');
    const response = await fetch(`${this.#base}/${path}?${encode(query)}`, {
      method,
      headers: {
        ...(this.tokens.access_token ? { 'OAuth-Token': this.tokens.access_token } : {}),
        ...headers,
      },
      body:
        body === undefined || body instanceof FormData || typeof body === 'string'
          ? body
          : JSON.stringify(body),
    });
    const isJson = response.headers.get('content-type')?.startsWith('application/json');
    const answer = isJson ? await response.json() : await response.text();
    return { status: response.status, body: answer, headers: response.headers };
  }

  /** The ids in the answer for a list. */
  async ids(line: string, query: Record<string, unknown> = {}): Promise<string[]> {
    const { body } = await this.send(line, { query });
    return body.records?.map(({ id }: SampleRecord) => id) ?? body;
  }
}

/** Starts a server on a free port. */
export async function startServer(options: SampleServerOptions = {}) {
  const { url, close } = await listen(createSampleServer(options));
  const anyone = new TestClient(`${url}/rest/v11_20`);
  return {
    url,
    close,
    anyone,
    control: new TestClient(`${url}/_sample`),
    signIn: (name: string) => signInAt(url, name),
  };
}

/** Signs in to a running server. Every user has their name as password. */
export async function signInAt(url: string, name: string): Promise<TestClient> {
  const base = `${url}/rest/v11_20`;
  const body = { grant_type: 'password', username: name, password: name };
  return new TestClient(base, (await new TestClient(base).send('POST oauth2/token', { body })).body);
}

export type TestServer = Awaited<ReturnType<typeof startServer>>;

/** Writes lists and objects with brackets, as clients do. */
function encode(value: unknown, name = ''): string {
  if (typeof value !== 'object' || value === null) {
    return `${encodeURIComponent(name)}=${encodeURIComponent(String(value ?? ''))}`;
  }
  const parts = Object.entries(value).map(([key, member]) => {
    const isPlainItem = Array.isArray(value) && typeof member !== 'object';
    return encode(member, name ? `${name}[${isPlainItem ? '' : key}]` : key);
  });
  return parts.join('&');
}
