import { app } from '../app';
import { membersOf } from '../utils/members';
import type { BulkAnswer, BulkPart } from './bulk-queue';
import type { QueryParams } from './record-requests';
import type { UrlAttributes } from './urls';

/** One request of a bulk request. */
export interface BulkRequestOptions {
  module: string;
  action?: string;
  attributes?: UrlAttributes;
  params?: QueryParams;
  /** Maximum number of records in the answer. */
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

/** The answers to the parts of a bulk request, in the order of the requests. */
export function readBulkAnswers(answers: unknown): BulkAnswer[] {
  if (!Array.isArray(answers))
    throw new TypeError('The server has answered a bulk request with something else.');
  return answers.map(membersOf).map(({ status, contents }) => ({ status: Number(status) || 0, contents }));
}
