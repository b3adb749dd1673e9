import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { escapeRegExp, isString, toArray } from 'lodash-es';
import { formatLinks, htmlEntitiesToString, stringToHtmlEntities } from '../../app/utils/markup';
import { readMentions } from '../../app/utils/mentions';
import { getModuleColorClass } from '../../app/utils/modules';
import { truncateComment } from '../../app/utils/plain-text';
import { app } from '../../framework/app';
import { escapeHtml } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { getLinkedModules, type RecordReference, writeSentence } from './activity-sentence';

interface Comment {
  /** The text as the user wrote it. Mentions have the form "@[Accounts:42:Harbour Bakery]". */
  value?: string | null;
  /** The mentioned records. Without any, some servers send null or an empty object. */
  tags?: unknown[] | object | null;
  /** The record to which the comment belongs. */
  object?: RecordReference;
}

/**
 * The text of a comment with its links and mentions. A block gets it as `value`, and also whether it was cut to
 * `maxLength` visible characters.
 */
export function comment(written: Comment, { hash, fn }: HelperOptions): Handlebars.SafeString {
  const text = addPlace(written, addMentions(written));
  const shown = truncateComment(text, findEnd(text, hash.maxLength));
  const value = new Handlebars.SafeString(shown);
  if (!fn) return value;
  const isTruncated = text.length > shown.length;
  return new Handlebars.SafeString(fn({ comment: written, value, isTruncated }));
}

/** Returns where a number of visible characters ends in markup, if there are more of them. */
function findEnd(markup: string, count = 0): number | undefined {
  const seen = [...markup.matchAll(/<[^>]*>|&#?\w+;|./gsu)].filter(([part]) => !part.startsWith('<'));
  const last = seen[count - 1];
  return last && seen.length > count ? last.index + last[0].length : undefined;
}

/** Converts text to markup and turns addresses into links. */
function toMarkup(text: string): string {
  return formatLinks(stringToHtmlEntities({ stringToTransform: text, allowUrlChars: true }));
}

/** Finds the mentions in the text as it was written. In markup, one could lie in the address of a link. */
function addMentions({ value, tags }: Comment): string {
  const text = value ?? '';
  const links = new Map(
    toArray(tags)
      .flatMap((tag) => findReferences(tag, text))
      .flatMap(linkMarks),
  );
  if (!links.size) return toMarkup(text);
  const marks = new RegExp(`(${[...links.keys()].map(escapeRegExp).join('|')})`);
  // Every second piece is a mention.
  return text
    .split(marks)
    .map((piece, index) => (index % 2 ? links.get(piece) : toMarkup(piece)))
    .join('');
}

/** The ways in which a text can mention the record, each with the markup for it. */
function linkMarks(tag: RecordReference): [mark: string, markup: string][] {
  const { module, id, name } = tag;
  // The app itself writes names with escaped markup.
  const shown = htmlEntitiesToString({ stringToTransform: name });
  const isVisible = getLinkedModules().includes(module);
  const mention = isVisible ? link(tag, app.lang.get(shown)) : escapeHtml(shown);
  // The text can have the name as it is, or escaped in either way.
  const forms = [name, escapeHtml(name), Handlebars.escapeExpression(name)];
  return forms.map((form) => [`@[${module}:${id}:${form}]`, mention]);
}

/** Some servers leave out a name that the text has. */
function findReferences(tag: unknown, text: string): RecordReference[] {
  const { module, id, name } = membersOf(tag);
  if (isString(name) && name) return [{ module: String(module), id: String(id), name }];
  return readMentions(text).filter((mention) => mention.module === module && mention.id === id);
}

function addPlace({ object }: Comment, value: string): string {
  if (!object?.module) return value;
  // Not every server's sentence separates the text from what follows.
  const isSeparate = /value\}+\s/.test(app.lang.get('LBL_ACTIVITY_POST'));
  return writeSentence('post', {
    value: isSeparate ? value : `${value} `,
    link: link(object, object.name),
  });
}

function link({ module, id }: RecordReference, text: string): string {
  const className = `korvel_tag ${getModuleColorClass(module)}`;
  return `<a href="#${escapeHtml(`${module}/${id}`)}" class="${escapeHtml(className)}">${escapeHtml(text)}</a>`;
}
