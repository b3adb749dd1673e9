import { isNil, isObject } from 'lodash-es';
import type { QueryParams } from './record-requests';

/** Which record, link, collection field or file of a module an address speaks of. */
export interface UrlAttributes {
  id?: string;
  link?: string | boolean;
  relatedId?: string;
  field?: string;
  fileId?: string;
}

/** What the address of a file asks for. */
export interface FileUrlOptions {
  /** Answers JSON in a form that a page can show; true when not given. */
  htmlJsonFormat?: boolean;
  /** Deletes the record when its file can't be stored. */
  deleteIfFails?: boolean;
  passOAuthToken?: boolean;
  passDownloadToken?: boolean;
  forceDownload?: boolean;
  /** Makes the address one that no cache knows. */
  cleanCache?: boolean;
  platform?: string;
  keep?: boolean;
}

/** Methods that the HTTP verb says, so that the address doesn't. */
const PLAIN_ACTIONS = ['read', 'update', 'create', 'delete'];

/** The address of an endpoint under `base`, with everything that comes from outside encoded. */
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

/** Members as a query or form, in their order. Unset ones are left out, nested ones get brackets as the server reads them. */
export function encodeQuery(params: QueryParams): string {
  const members = Object.entries(params).filter(([, value]) => !isNil(value));
  return members.flatMap(([name, value]) => encodeMember(name, value)).join('&');
}

function encodeMember(name: string, value: unknown): string[] {
  if (Array.isArray(value)) {
    // Without a word of it, a condition on a list of values would be none.
    if (!value.length && name.endsWith(']')) return encodeMember(name, '');
    // Plain members of a list share one name; nested ones need their place to stay apart.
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

/** The path behind the version of the interface, under which the server may know itself by another address. */
export function getRestPath(url: string): string | undefined {
  return url.match(/rest\/v[^/]+\/([^?]*)/i)?.[1];
}
