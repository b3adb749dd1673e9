/*
 * Checks how types are guessed from file names and matched against accepted patterns.
 */
import { expect, test } from 'vitest';
import { buildMimeTypeFromType, getFileType, isImage } from './files';

test.each([
  ['plan.pdf', 'application/pdf', false],
  ['beach.jpg', 'image/jpg', true],
  ['README', 'application/octet-stream', false],
  ['BEACH.JPG', 'application/JPG', false],
])('detects the type of %s: %s', (name, type, isPicture) => {
  expect([buildMimeTypeFromType({ name }), isImage({ name })]).toEqual([type, isPicture]);
});

test('prefers the type to the name, and matches types with wildcards', () => {
  // A given type decides before the name is looked at, so the upper-case extension doesn't matter
  // here.
  expect(isImage({ name: 'BEACH.JPG', type: 'image/jpeg' })).toBe(true);
  // The star matches "png", and the part before the slash is returned.
  expect(getFileType('image/png', ['application/pdf', 'image/*'])).toBe('image');
  expect(getFileType('image/png', ['application/pdf'])).toBeNull();
});
