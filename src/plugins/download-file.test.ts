import { expect, test } from 'vitest';
import { readFileName } from './download-file';

test.each([
  ['attachment; filename="Oven; line.pdf"', 'Oven; line.pdf'],
  ['attachment; filename=oven.pdf; size=1', 'oven.pdf'],
  ["attachment; filename*=UTF-8''%C3%96fen%20%28neu%29.pdf", 'Öfen (neu).pdf'],
  ['attachment', ''],
  [null, ''],
])('%s names the file "%s"', (disposition, name) => {
  expect(readFileName(disposition)).toBe(name);
});
