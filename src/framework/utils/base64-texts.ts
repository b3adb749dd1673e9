import { cloneDeepWith } from 'lodash-es';

/** Copies the data and decodes all texts from base64. Throws if one isn't encoded. */
export function decodeTexts<Data>(data: Data): Data {
  return convertTexts(data, decode);
}

/** Copies the data and encodes all texts as base64. */
export function encodeTexts<Data>(data: Data): Data {
  return convertTexts(data, encode);
}

function convertTexts<Data>(data: Data, convert: (text: string) => string): Data {
  return cloneDeepWith(data, (value) => (typeof value === 'string' ? convert(value) : undefined));
}

function decode(text: string): string {
  const bytes = Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  return new TextDecoder().decode(bytes);
}

function encode(text: string): string {
  const bytes = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte));
  return btoa(bytes.join(''));
}
