import type { Texts } from '../module-definition.ts';

/** A text in English and German. If both languages use the same text, it is given once. */
export function texts(english: string, german = english): Texts {
  return { en_us: english, de_DE: german };
}
