import type { BulkPart } from '../../framework/api/bulk-queue';
import type { QueryParams } from '../../framework/api/record-requests';
import type { FileUrlOptions, UrlAttributes } from '../../framework/api/urls';
import { app } from '../../framework/app';

/** One request among those that are sent together. */
export interface BulkRequestOptions {
  module: string;
  action?: string;
  attributes?: UrlAttributes;
  params?: QueryParams;
  /** Most records in the answer. */
  limit?: number;
  method?: string;
  headers?: Record<string, string>;
  data?: unknown;
}

export function buildBulkRequest(options: BulkRequestOptions): BulkPart {
  const { module, action, attributes, params, limit, method = 'GET', headers, data } = options;
  const url = app.api.buildURL(module, action, attributes, { ...params, ...(limit && { max_num: limit }) });
  return { url: app.api.toBulkUrl(url), method, headers, data };
}

/** Addresses of files carry a token, since whoever opens them sends no headers: the one for downloads if there is one. */
export function getFileOptions(): FileUrlOptions {
  const passDownloadToken = Boolean(app.api.getDownloadToken());
  return { htmlJsonFormat: false, passOAuthToken: !passDownloadToken, passDownloadToken };
}

/** Requests find the hashes of metadata and preferences where a phone keeps the tokens. */
export function updateAuthStore(): void {
  if (!app.isNative || !app.keychain) return;
  Object.assign(app.keychain.oauth, {
    'meta:hash': app.metadata.getHash(),
    'userpref:hash': app.user.get('_hash'),
  });
}
