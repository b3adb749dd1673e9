import { hashOf } from '../crm/hash.ts';
import { ContentAnswer } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import type { Query } from '../http/query-string.ts';
import { TENANT } from '../identity/tenant.ts';
import type { OpenCall } from './call.ts';

export function readMetadata({ metadata, request }: OpenCall) {
  return metadata.select(namesIn(request.query, 'type_filter'), namesIn(request.query, 'module_filter'));
}

/** The metadata that clients may read before the user signs in. */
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

/** Real servers can add functions for calculated fields with a script. This one adds none. */
export function readExpressionFunctions() {
  return new ContentAnswer('', { 'content-type': 'text/javascript' });
}

/** The outside services that the server is configured to call: none. */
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
