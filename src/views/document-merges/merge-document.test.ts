import { expect, test } from 'vitest';
import type { Attributes } from '../../framework/records/model';
import { getMergeType, type MergeWay } from './merge-document';

const letter = { file_ext: 'docx' };
const labels = { ...letter, label_merging: '1' };
const slides = { file_ext: 'pptx' };

test.each<[MergeWay, Attributes, one: string | undefined, several: string | undefined]>([
  ['merge', letter, 'merge', 'multimerge'],
  ['convert', letter, 'convert', 'multimerge_convert'],
  ['merge', labels, undefined, 'labelsgenerate'],
  ['convert', labels, undefined, 'labelsgenerate_convert'],
  ['merge', slides, 'presentation', undefined],
  ['convert', slides, 'presentation_convert', undefined],
  ['convert', { file_ext: 'xlsx' }, 'excel_convert', undefined],
])('merges "%s" with %o as "%s", several records as "%s"', (way, template, one, several) => {
  expect([false, true].map((isForSeveral) => getMergeType(way, template, isForSeveral))).toEqual([
    one,
    several,
  ]);
});
