import { cloneDeepWith } from 'lodash-es';

/** A copy of the data in which every text is decoded from base64. Fails when one isn't encoded. */
export function decodeTexts<Data>(data: Data): Data {
  return cloneDeepWith(data, (value) => (typeof value === 'string' ? decode(value) : undefined));
}

function decode(text: string): string {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  return new TextDecoder().decode(bytes);
}
