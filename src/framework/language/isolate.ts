import { app } from '../app';

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/**
 * Keeps a name or number in its own direction within other text. Otherwise a phone number beside Hebrew letters reads
 * backwards, and the period of "Acme Inc." moves to its front. Only for text on the screen: the marks are invisible, but
 * they would be sent and dialled, too. Text that only runs from left to right needs none.
 */
export function isolate(text: string, neighbour = ''): string {
  const isMixed = app.lang.direction === 'rtl' || RIGHT_TO_LEFT.test(neighbour + text);
  return text && isMixed ? `\u2068${text}\u2069` : text;
}
