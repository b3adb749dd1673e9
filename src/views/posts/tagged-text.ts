import Handlebars from 'handlebars/runtime';
import { orderBy, uniqBy } from 'lodash-es';
import { stripLastEmptyStrings } from '../../app/utils/plain-text';
import type { SearchTerm } from './search-term';

/** A record that the text mentions. */
export interface TaggedRecord {
  module: string;
  id: string;
  name: string;
}

/** The position of a name. */
interface Tag {
  offset: number;
  record: TaggedRecord;
}

/** A piece of the text: a name, or the text between two names. */
interface Piece {
  text: string;
  record?: TaggedRecord;
}

/** A post in the server's format. */
export interface Post {
  /** Names have the form "@[Accounts:42:Harbour Bakery]". */
  value: string;
  tags: TaggedRecord[];
}

/** The text with the names in it. */
export interface TaggedContent {
  text: string;
  tags: Tag[];
}

/** The text of a post while the user writes it. Tracks which names in it represent records. */
export class TaggedText {
  text: string;
  #tags: Tag[];

  constructor({ text, tags }: TaggedContent = { text: '', tags: [] }) {
    this.text = text;
    this.#tags = tags;
  }

  /** Plain data, from which the text can be made again. */
  get content(): TaggedContent {
    return { text: this.text, tags: this.#tags };
  }

  /**
   * Updates the text after the user has edited it. An edited name becomes plain text. When its last letter is
   * deleted, the whole name is removed, and the new position of the caret is returned.
   */
  edit(text: string): number | undefined {
    const growth = text.length - this.text.length;
    const cut = growth === -1 ? this.#tags.find((tag) => isCutShort(tag, text)) : undefined;
    if (cut) {
      const rest = cut.record.name.length - 1;
      this.#take(text.slice(0, cut.offset) + text.slice(cut.offset + rest), growth - rest);
    } else {
      this.#take(text, growth);
    }
    return cut?.offset;
  }

  /** Replaces the search term with the name of a record. */
  insert({ offset, trigger, term }: SearchTerm, record: TaggedRecord): void {
    const typed = trigger + term;
    const { text } = this;
    this.#take(
      text.slice(0, offset) + record.name + text.slice(offset + typed.length),
      record.name.length - typed.length,
    );
    this.#tags = [...this.#tags, { offset, record }].sort((a, b) => a.offset - b.offset);
  }

  /** Keeps the names that are still in the text, and updates their positions. */
  #take(text: string, growth: number): void {
    this.text = text;
    const present = this.#tags.flatMap(({ offset, record }) => {
      const place = [offset, offset + growth].find((each) => each >= 0 && text.startsWith(record.name, each));
      return place === undefined ? [] : [{ offset: place, record }];
    });
    // After the first of two similar names was deleted, both are found in the place of the second.
    let end = 0;
    this.#tags = orderBy(present, ['offset', 'record.name.length'], ['asc', 'desc']).filter((tag) => {
      const isFree = tag.offset >= end;
      if (isFree) end = tag.offset + tag.record.name.length;
      return isFree;
    });
  }

  get pieces(): Piece[] {
    const pieces: Piece[] = [];
    let end = 0;
    for (const { offset, record } of this.#tags) {
      pieces.push({ text: this.text.slice(end, offset) }, { text: record.name, record });
      end = offset + record.name.length;
    }
    return [...pieces, { text: this.text.slice(end) }];
  }

  toPost(): Post {
    const { pieces } = this;
    const value = pieces.map(({ text, record }) => (record ? toMark(record) : text)).join('');
    const records = pieces.flatMap(({ record }) => record ?? []);
    return { value: stripLastEmptyStrings(value), tags: uniqBy(records, 'id') };
  }
}

function isCutShort({ offset, record: { name } }: Tag, text: string): boolean {
  return name.length > 1 && !text.startsWith(name, offset) && text.startsWith(name.slice(0, -1), offset);
}

/** Other apps look for names as templates escape them: with `&#x27;` for an apostrophe. */
function toMark({ module, id, name }: TaggedRecord): string {
  return `@[${[module, id, name].map(Handlebars.escapeExpression).join(':')}]`;
}
