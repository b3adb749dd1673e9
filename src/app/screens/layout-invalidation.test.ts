import { expect, test } from 'vitest';
import { Model } from '../../framework/records/model';
import { type Invalidation, joinReloads, judgeLayout, type ReloadParams } from './layout-invalidation';
import type { ScreenLayout } from './screen-layout';

const partial = { partialLoad: true, modules: ['Calls'] };

const contact = new Model({ id: '9', account_id: '7' });

test.each<[string, Invalidation, ReturnType<typeof judgeLayout>]>([
  ['its module has changed', { detail: { modules: ['Calls', 'Contacts'] } }, true],
  ['another module has changed', { detail: { modules: ['Calls'] } }, undefined],
  ['lists have changed', { list: { modules: ['Contacts'] } }, undefined],
  ['its record has changed', { detail: { modelIds: ['9'] } }, true],
  [
    'its record is one of several',
    { detail: [{ module: 'Calls' }, { module: 'Contacts', modelId: '9' }] },
    true,
  ],
  ['any record of its module has changed', { detail: [{ module: 'Contacts' }] }, true],
  ['another record has changed', { detail: [{ module: 'Contacts', modelId: '8' }] }, undefined],
  [
    'a record of another module with the same id has changed',
    { detail: [{ module: 'Calls', modelId: '9' }] },
    undefined,
  ],
  ['everything of its kind has changed', { detail: { loadParams: partial } }, partial],
  ['all changes share the load options', { detail: [{ module: 'Contacts' }], loadParams: partial }, partial],
  ['it must be rebuilt', { detail: { modules: ['Contacts'], isObsolete: true } }, 'obsolete'],
])('the screen of a contact when %s', (_case, change, expected) => {
  const layout: unknown = { options: { baseType: 'detail' }, module: 'Contacts', model: contact };
  expect(judgeLayout(layout as ScreenLayout, change)).toEqual(expected);
});

test.each<[string, ReloadParams | undefined, ReloadParams, ReloadParams]>([
  ['the first one', undefined, partial, partial],
  ['a part after everything', true, partial, true],
  ['everything after a part', partial, true, true],
  [
    'two parts',
    partial,
    { partialLoad: true, modules: ['Tasks'] },
    { partialLoad: true, modules: ['Calls', 'Tasks'] },
  ],
])('merges several changes into one reload: %s', (_case, first, second, expected) => {
  expect(joinReloads(first, second)).toEqual(expected);
});
