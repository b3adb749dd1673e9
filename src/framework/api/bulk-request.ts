import { app } from '../app';
import type { BulkPart } from './bulk-queue';
import type { QueryParams } from './record-requests';
import type { UrlAttributes } from './urls';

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
