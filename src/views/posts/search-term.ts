/** The text after "@", which mentions a colleague, or after "#", which refers to a record. */
export interface SearchTerm {
  /** Position of "@" or "#" in the text. */
  offset: number;
  trigger: string;
  term: string;
}

const TRIGGERS = '@#';
const MIN_LENGTH = 2;
/** A longer text can't be a name. */
const MAX_LENGTH = 30;

/** Returns the search term that ends at the caret, if there is one. It can contain spaces, but no line break. */
export function findSearchTerm(text: string, caret: number): SearchTerm | undefined {
  let letters = 0;
  for (let offset = caret - 1; offset >= 0 && letters < MAX_LENGTH; offset--) {
    const character = text.charAt(offset);
    if (character === '\n') return undefined;
    if (TRIGGERS.includes(character)) {
      return letters < MIN_LENGTH
        ? undefined
        : { offset, trigger: character, term: text.slice(offset + 1, caret) };
    }
    if (character.trim()) letters += 1;
  }
  return undefined;
}
