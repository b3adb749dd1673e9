/*
 * Checks that the first bytes decide the type only if the given type is empty,
 * `application/octet-stream` or `image/heif`.
 */
import { expect, test } from 'vitest';
import { identifyFile } from './identify-file';

test.each([
  ['photo.heic', '\0\0\0\x24ftypheic', '', 'image/heic'],
  ['photo.heic', '\0\0\0\x24ftypmif1', 'image/heif', 'image/heic'],
  ['image', '\xff\xd8\xff\xe0\0\x10JFIF', 'application/octet-stream', 'image/jpeg'],
  ['offer', '%PDF-1.7', '', 'application/pdf'],
  ['film.mp4', '\0\0\0\x20ftypisom', 'application/octet-stream', 'application/octet-stream'],
  ['plan.txt', '%PDF-1.7', 'text/plain', 'text/plain'],
])('%s that starts with %j and has the type "%s" is %s', async (name, start, given, type) => {
  // Turns each character into one byte. Encoding the text as UTF-8 would make two bytes of `\xff`,
  // and the JPEG pattern wouldn't match.
  const content = Uint8Array.from(start, (character) => character.charCodeAt(0));
  const file = await identifyFile(new File([content], name, { type: given }));
  expect([file.name, file.type, file.size]).toEqual([name, type, start.length]);
});
