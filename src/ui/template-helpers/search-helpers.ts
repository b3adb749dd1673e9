import Handlebars from 'handlebars/runtime';
import { escapeRegExp } from 'lodash-es';
import { htmlEntitiesToString } from '../../app/utils/markup';
import type { Highlight } from '../../framework/api/global-search';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import { getRecordName, isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { escapeHtml, markPart } from '../../framework/utils/text';

/** Helpers that render search results. */
export const searchHelpers = { __sanitizeSearchResult: markFound, searchListItem, teamSearchItem };

/** Escapes the text, except for the highlighting tags of the server's search. */
function markFound(text: string): string {
  return markPieces(splitFound(text));
}

/** Every second piece is the content of a highlighting tag. */
function splitFound(text: string): string[] {
  const pieces = text.split(/<strong>(.*?)<\/strong>/s);
  return pieces.map((piece) => htmlEntitiesToString({ stringToTransform: piece }));
}

function markPieces(pieces: string[]): string {
  const marked = pieces.map((piece, index) => {
    const shown = escapeHtml(piece);
    return index % 2 ? `<span class="highlight">${shown}</span>` : shown;
  });
  return marked.join('');
}

/** The name of a found record, plus a line for each other field that matches the search. */
function searchListItem(record: TarvoBean): Handlebars.SafeString | '' {
  const { module } = record;
  if (!app.acl.hasAccess('list', module)) return '';
  const { name, ...others }: Record<string, Highlight> = record.searchInfo?.highlighted ?? {};
  const ownName = isNameErased(record) ? app.lang.get('LBL_VALUE_ERASED', module) : getRecordName(record);
  const title = markName(ownName, name);
  const lines = Object.values(others).map((field) => {
    const label = escapeHtml(app.lang.get(field.label, field.module));
    return `<div class="search-result clip">${label}: ${markTexts(field)}</div>`;
  });
  return new Handlebars.SafeString(`<div class="item-name clip">${title}</div>${lines.join('')}`);
}

/**
 * Marks what the server has found in the record's name. It may write a person's name in another order than the user: then
 * only whole words are marked.
 */
function markName(name: string, found?: Highlight): string {
  const texts = [found?.text ?? []].flat().map(splitFound);
  const same = texts.find((pieces) => pieces.join('') === name);
  if (same) return markPieces(same);
  const words = new Set(texts.flatMap(listMarkedWords));
  const parts = name.split(/([\s,]+)/);
  return parts.map((part) => markPieces(words.has(part) ? ['', part] : [part])).join('');
}

/** The words that are marked, or have a marked part. */
function listMarkedWords(pieces: string[]): string[] {
  const text = pieces.map((piece, index) => (index % 2 ? piece.replace(/[^\s,]+/g, '\0$&') : piece)).join('');
  const words = text.split(/[\s,]+/).filter((word) => word.includes('\0'));
  return words.map((word) => word.replaceAll('\0', ''));
}

function markTexts({ text }: Highlight): string {
  return [text].flat().map(markFound).join('');
}

/** Both names of a found team, with the first match in bold. */
function teamSearchItem(team: TarvoBean): Handlebars.SafeString | '' {
  const { collection } = team;
  const query = collection instanceof BeanCollection && collection.query?.trim();
  if (!query) return '';
  const wanted = new RegExp(escapeRegExp(query), 'i');
  const names = [team.get('name'), team.get('name_2')].map((name) => {
    const text = String(name ?? '');
    const start = text.search(wanted);
    return `${start < 0 ? escapeHtml(text) : markPart(text, start, start + query.length, 'b')} `;
  });
  return new Handlebars.SafeString(names.join(''));
}
