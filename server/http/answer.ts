import type { ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { ApiError } from './api-error.ts';

/** An answer that isn't JSON, such as a file or a script. Endpoints return JSON answers as plain values. */
export class ContentAnswer {
  readonly content: string | Uint8Array;
  readonly headers: Record<string, string>;

  constructor(content: string | Uint8Array, headers: Record<string, string>) {
    this.content = content;
    this.headers = headers;
  }
}

/** An answer that a test or developer has set to replace the endpoint's own. */
export class ForcedAnswer extends Error {
  readonly status: number;
  readonly body: Record<string, unknown>;

  constructor(status: number, body: Record<string, unknown>) {
    super('Refused on purpose');
    this.status = status;
    this.body = body;
  }
}

/** Sends the return value of an endpoint, with a pause between its pieces if the network is to be slow. */
export function sendAnswer(response: ServerResponse, answer: unknown, pause?: number): void {
  if (answer instanceof ContentAnswer) send(response, 200, answer.headers, answer.content, pause);
  else sendJson(response, 200, answer, pause);
}

/** Sends an error to the client. The details of internal errors are only logged here. */
export function sendError(response: ServerResponse, error: unknown): void {
  const { status, body } = describeError(error);
  sendJson(response, status, body);
}

/** The status and JSON body for an error. */
export function describeError(error: unknown): { status: number; body: Record<string, unknown> } {
  if (error instanceof ForcedAnswer) return { status: error.status, body: error.body };
  if (error instanceof ApiError) {
    return { status: error.status, body: { ...error.more, error: error.code, error_message: error.message } };
  }
  console.error('The sample server failed:', error);
  return { status: 500, body: { error: 'fatal_error', error_message: 'The server failed to answer' } };
}

/** Sends a value as JSON. */
export function sendJson(response: ServerResponse, status: number, value: unknown, pause?: number): void {
  send(response, status, { 'content-type': 'application/json' }, JSON.stringify(value ?? null), pause);
}

/** Sends an HTML page, like a proxy between the client and the CRM would. */
export function sendPage(response: ServerResponse, status: number, content: string): void {
  send(response, status, { 'content-type': 'text/html' }, content);
}

function send(
  response: ServerResponse,
  status: number,
  headers: Record<string, string>,
  content: string | Uint8Array,
  pause?: number,
): void {
  response.writeHead(status, {
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
    'content-length': Buffer.byteLength(content),
  });
  if (pause) sendSlowly(response, Buffer.from(content), pause);
  else response.end(content);
}

async function sendSlowly(response: ServerResponse, content: Buffer, pause: number): Promise<void> {
  const size = Math.ceil(content.length / 10);
  for (let start = 0; start < content.length && !response.destroyed; start += size) {
    response.write(content.subarray(start, start + size));
    await sleep(pause, undefined, { ref: false });
  }
  response.end();
}
