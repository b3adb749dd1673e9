import type { Texts } from '../module-definition.ts';

/** A text in English and German; one text serves both where the languages agree. */
export function texts(english: string, german = english): Texts {
  return { en_us: english, de_DE: german };
}
