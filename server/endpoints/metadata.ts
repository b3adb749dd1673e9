import { hashOf } from '../crm/hash.ts';
import { ContentAnswer } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import type { Query } from '../http/query-string.ts';
import { TENANT } from '../identity/tenant.ts';
import type { OpenCall } from './call.ts';

export function readMetadata({ metadata, request }: OpenCall) {
  return metadata.select(namesIn(request.query, 'type_filter'), namesIn(request.query, 'module_filter'));
}

/** What a client may know before anybody has signed in. */
export function readPublicMetadata({ crm, metadata, request }: OpenCall) {
  const stsUrl = `http://${request.headers.host}/_identity`;
  const config = crm.signIn === 'identity' ? { idmModeEnabled: true, tenant: TENANT, stsUrl } : {};
  return { ...metadata.select(['server_info', 'labels', 'ordered_labels']), config };
}

export function readLabels({ metadata, names }: OpenCall) {
  const labels = metadata.labels(names.language);
  if (!labels) throw new ApiError('not_found', `There are no labels in ${names.language}`);
  return labels;
}

/** Servers can extend the functions of calculated fields by a script; this one has nothing to add. */
export function readExpressionFunctions() {
  return new ContentAnswer('', { 'content-type': 'text/javascript' });
}

/** Outside services that the server is set up to call: none. */
export function listConnectors() {
  const connectors = {
    ext_rest_twitter: {
      testing_enabled: true,
      test_passed: true,
      eapm_bean: true,
      field_mapping: { beans: {} },
    },
  };
  return { connectors, _hash: hashOf(connectors) };
}

function namesIn(query: Query, name: string): string[] {
  const text = query[name];
  return typeof text === 'string' && text !== '' ? text.split(',') : [];
}
