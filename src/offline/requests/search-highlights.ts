import { escapeRegExp } from 'lodash-es';
import type { Highlight } from '../../framework/api/global-search';
import { app } from '../../framework/app';
import { markPart } from '../../framework/utils/text';
import { fold, splitWords } from '../sql/folded-text';
import type { StoredRecord } from '../storage/offline-storage';
import { mayRead } from '../storage/records/readable';

/** These stand for any text, and for a single character. */
const WILDCARDS = /[*?]/g;

/** Whether the search text consists of wildcards only. */
export function checkIsEmptyQuery(query = ''): boolean {
  return !query.replace(WILDCARDS, '').trim();
}

/** A match is extended to the whole words at its ends. */
const WORD_START = /[^\s:;,<>]*$/;
const WORD_END = /^[^\s:;,<>]*/;

/**
 * Finds the end of a part of the query, which may contain single-character wildcards. Returns undefined if the text
 * doesn't contain it.
 */
function findEnd(text: string, part: string, from: number): number | undefined {
  const wanted = new RegExp(part.split('?').map(escapeRegExp).join('.'), 'gi');
  wanted.lastIndex = from;
  return wanted.exec(text) ? wanted.lastIndex : undefined;
}

/**
 * Finds the match of a query in a text, extended to whole words. Searches for the parts between wildcards one by one,
 * because a single regular expression with several wildcards can take seconds.
 */
export function findHit(text: string, query: string): { start: number; end: number } | undefined {
  const parts = query.trim().split(/\*+/).filter(Boolean);
  const [first = '', ...others] = parts;
  let end = findEnd(text, first, 0);
  const start = (end ?? 0) - first.length;
  for (const part of others) end = end === undefined ? undefined : findEnd(text, part, end);
  if (!parts.length || end === undefined) return undefined;
  // A wildcard matches as much as possible, so take the last occurrence of the text after it.
  const last = others.at(-1);
  for (let next = last && findEnd(text, last, end); last && next; next = findEnd(text, last, end)) end = next;
  return {
    start: text.slice(0, start).search(WORD_START),
    end: end + (WORD_END.exec(text.slice(end))?.[0].length ?? 0),
  };
}

/** Finds the query or else one of its words, whatever their accents are. */
function findAnyHit(text: string, query: string): ReturnType<typeof findHit> {
  const folded = fold(text);
  // If folding has changed the length, its positions don't fit the text.
  const searched = folded.length === text.length ? folded : text;
  for (const part of [query, ...splitWords(query)]) {
    const hit = findHit(searched, fold(part));
    if (hit) return hit;
  }
  return undefined;
}

/** Marks the matches in a record, as the server's search does. */
export function highlight(record: StoredRecord, searchFields: string[], query?: string): StoredRecord {
  if (!query || checkIsEmptyQuery(query)) return record;
  const { _module: module } = record;
  const highlighted: Record<string, Highlight> = {};
  for (const name of searchFields.filter((field) => mayRead(module, field))) {
    const value = record[name];
    const text = typeof value === 'string' || typeof value === 'number' ? String(value) : '';
    const hit = findAnyHit(text, query);
    if (!hit) continue;
    const { vname: label = name } = app.metadata.getField({ module, name }) ?? {};
    highlighted[name] = { module, text: markPart(text, hit.start, hit.end, 'strong'), label };
  }
  return { ...record, _search: { isOffline: true, highlighted } };
}
