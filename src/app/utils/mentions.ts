import { htmlEntitiesToString } from './markup';

/** A record that a text mentions. */
export interface Mention {
  module: string;
  id: string;
  name: string;
}

/** A mention, such as "@[Accounts:42:Harbour Bakery]". The name can contain colons and pairs of brackets. */
const MENTION = /@\[([^:\]]+):([^:\]]+):((?:\[[^[\]]*\]|[^\]])+)\]/g;

export function readMentions(text: string): Mention[] {
  return Array.from(text.matchAll(MENTION), ([, module = '', id = '', name = '']) => ({ module, id, name }));
}

/** Writes mentions as plain names. */
export function writeMentionsPlain(text: string): string {
  return text.replace(MENTION, (...[, , , name]) => htmlEntitiesToString({ stringToTransform: name }));
}
