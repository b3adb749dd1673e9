import { isNil, isObject } from 'lodash-es';
import type { QueryParams } from './record-requests';

/** The record, link, collection field or file that a URL refers to. */
export interface UrlAttributes {
  id?: string;
  link?: string | boolean;
  relatedId?: string;
  field?: string;
  fileId?: string;
}

/** The query parameters of a file URL. */
export interface FileUrlOptions {
  /** Returns JSON in a form that a page can show. Defaults to true. */
  htmlJsonFormat?: boolean;
  /** Deletes the record when its file can't be stored. */
  deleteIfFails?: boolean;
  passOAuthToken?: boolean;
  passDownloadToken?: boolean;
  forceDownload?: boolean;
  /** Makes the URL unique, so that no cache has a match. */
  cleanCache?: boolean;
  platform?: string;
  keep?: boolean;
}

/** The HTTP method already says these actions, so the URL leaves them out. */
const PLAIN_ACTIONS = ['read', 'update', 'create', 'delete'];

/** The URL of an endpoint under `base`. All values are encoded. */
export function buildEndpointUrl(
  base: string,
  module: string,
  action = '',
  attributes: UrlAttributes | null = {},
  params: QueryParams = {},
): string {
  const { id, link, relatedId, field, fileId } = attributes ?? {};
  const isFile = action === 'file';
  const segments = [
    base,
    module,
    action !== 'create' && encode(id),
    !isFile && link && 'link',
    !isFile && typeof link === 'string' && encode(link),
    !PLAIN_ACTIONS.includes(action) && action,
    encode(relatedId),
    (isFile || action === 'collection') && encode(field),
    isFile && field && encode(fileId),
  ];
  const path = segments.filter(Boolean).join('/');
  const query = encodeQuery(params);
  return query ? `${path}?${query}` : path;
}

/**
 * Encodes parameters as a query or form, in their order. Undefined ones are left out, nested ones get brackets as the
 * server expects.
 */
export function encodeQuery(params: QueryParams): string {
  const members = Object.entries(params).filter(([, value]) => !isNil(value));
  return members.flatMap(([name, value]) => encodeMember(name, value)).join('&');
}

function encodeMember(name: string, value: unknown): string[] {
  if (Array.isArray(value)) {
    // If an empty list were left out, the server would ignore the condition.
    if (!value.length && name.endsWith(']')) return encodeMember(name, '');
    // Plain values of a list share one name. Nested ones need their index to stay apart.
    return value.flatMap((item, index) => encodeMember(`${name}[${isObject(item) ? index : ''}]`, item));
  }
  if (isObject(value)) {
    return Object.entries(value).flatMap(([key, member]) => encodeMember(`${name}[${key}]`, member));
  }
  return [`${encodeURIComponent(name)}=${encodeURIComponent(String(value ?? ''))}`];
}

function encode(segment?: string): string {
  return encodeURIComponent(segment ?? '');
}

/**
 * The path after the version of the REST interface. The rest of the URL isn't reliable, because the server may know
 * itself by another address.
 */
export function getRestPath(url: string): string | undefined {
  return url.match(/rest\/v[^/]+\/([^?]*)/i)?.[1];
}
