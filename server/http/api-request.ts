import type { IncomingMessage } from 'node:http';
import { ApiError } from './api-error.ts';
import { parseQuery, type Query } from './query-string.ts';

/** A request for the endpoints, either a single one or a part of a bulk request. */
export interface ApiRequest {
  method: string;
  /** The original path, without the query. */
  path: string;
  query: Query;
  /** Header names are in lower case. */
  headers: Record<string, string | string[] | undefined>;
  /** Parsed JSON, the fields of a form, or undefined. */
  body: unknown;
}

const LARGEST_BODY = 64 * 1024 * 1024;

/** Reads everything except the body, which `readBody` reads. */
export function readHead(request: IncomingMessage): ApiRequest {
  const [path = '/', ...query] = (request.url ?? '/').split('?');
  return {
    method: request.method ?? 'GET',
    path,
    query: parseQuery(query.join('?')),
    headers: request.headers,
    body: undefined,
  };
}

/** Reads a body that is neither a form nor JSON. */
export async function readText(request: IncomingMessage): Promise<string> {
  return (await readBytes(request)).toString('utf8');
}

/** Reads the body by its type: a form for `multipart/form-data`, and JSON for everything else. */
export async function readBody(request: IncomingMessage): Promise<unknown> {
  const bytes = await readBytes(request);
  if (bytes.length === 0) return undefined;
  const type = request.headers['content-type'] ?? '';
  try {
    if (type.startsWith('multipart/form-data')) {
      return await new Response(bytes, { headers: { 'content-type': type } }).formData();
    }
  } catch {
    throw unreadable();
  }
  return parseJson(bytes.toString('utf8'));
}

async function readBytes(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size > LARGEST_BODY) throw new ApiError('request_too_large', 'The request is too large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** Parses JSON from outside. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw unreadable();
  }
}

function unreadable(): ApiError {
  return new ApiError('invalid_request', 'The body of the request cannot be read');
}

/** Checks whether an outside value is an object with members. */
export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The members of a JSON body; an empty object if there is no body. */
export function bodyMembers(body: unknown): Record<string, unknown> {
  if (body === undefined || body === null) return {};
  if (!isObject(body) || body instanceof FormData) {
    throw new ApiError('invalid_request', 'The body of the request has to be an object');
  }
  return body;
}
