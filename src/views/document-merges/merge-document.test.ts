import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { getMergeType, type MergeWay, performDocMerge } from './merge-document';

const letter = { file_ext: 'docx' };
const labels = { ...letter, label_merging: '1' };
const slides = { file_ext: 'pptx' };

test.each([
  ['may exist although the answer was lost', 0, true],
  ['was refused', 422, false],
])('tells after a failure when the document %s', async (_what, status, mayExist) => {
  const network = startApp();
  const noteChange = vi.fn();
  Object.assign(app, { network: { type: 'wifi' }, controller: { layoutManager: { noteChange } } });
  const end = performDocMerge(app.data.createBean('Accounts', { id: 'a1' }), 'merge', letter);
  const request = await network.next('DocumentMerge/merge');
  await (status ? request.answer({ error: 'invalid_parameter' }, status) : request.fail('error'));
  expect(await end).toBe(false);
  const alerts = vi.mocked(app.alert.show).mock.calls.flatMap(([, options]) => options?.messages ?? []);
  expect(alerts.join(' ').includes('may have done it nevertheless')).toBe(mayExist);
  // The user looks for it in the list, which they may have opened before.
  expect(noteChange).toHaveBeenCalledWith({ module: 'DocumentMerges' });
});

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
