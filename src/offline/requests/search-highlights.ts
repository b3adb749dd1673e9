import { escapeRegExp } from 'lodash-es';
import type { Highlight } from '../../framework/api/global-search';
import { app } from '../../framework/app';
import { markMatch } from '../../framework/utils/text';
import type { StoredRecord } from '../storage/offline-storage';

/** Stand for any characters; "_" and "?" for a single one. */
const WILDCARDS = /[%*_?]/g;

/** Whether the user searches for nothing but wildcards. */
export function isEmptyQuery(query = ''): boolean {
  return !query.replace(WILDCARDS, '').trim();
}

function toPattern(query: string): string {
  return query
    .trim()
    .split(/([%*_?])/)
    .map((part) => (/^[%*]$/.test(part) ? '.*' : /^[_?]$/.test(part) ? '.' : escapeRegExp(part)))
    .join('');
}

/** Takes the whole word around a match. */
export function compileHighlight(query: string): RegExp {
  const pattern = toPattern(query.trim().replace(/^[*%]+|[*%]+$/g, ''));
  return new RegExp(`([^\\s:;,<>]*${pattern}[^\\s:;,<>]*)`, 'i');
}

/** Notes where a record has what was searched for, as the server's search does. */
export function highlight(record: StoredRecord, searchFields: string[], query?: string): StoredRecord {
  if (!query || isEmptyQuery(query)) return record;
  const wanted = compileHighlight(query);
  const { _module: module } = record;
  const highlighted: Record<string, Highlight> = {};
  for (const name of searchFields) {
    const value = record[name];
    const text =
      typeof value === 'string' || typeof value === 'number'
        ? markMatch(String(value), wanted, 'strong')
        : '';
    const { vname: label = name } = app.metadata.getField({ module, name }) ?? {};
    if (text) highlighted[name] = { module, text, label };
  }
  return { ...record, _search: { isOffline: true, highlighted } };
}
