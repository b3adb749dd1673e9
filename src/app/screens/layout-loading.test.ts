import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { ReloadOptions, ReloadParams } from './layout-invalidation';
import { getLoadOptions } from './layout-loading';
import type { ScreenLayout } from './screen-layout';
import type { LayoutDefinition } from './screen-options';

interface Case {
  definition: LayoutDefinition;
  isLoaded?: boolean;
  isReturning?: boolean;
  change?: ReloadParams;
  expected?: ReloadOptions;
}

const partial = { partialLoad: true };

test.each<[string, Case]>([
  ['a new list', { definition: { baseType: 'list' }, isLoaded: false, expected: {} }],
  ['a list that was open before', { definition: { baseType: 'list' } }],
  [
    'a list with changes',
    { definition: { baseType: 'list' }, change: true, expected: { backgroundSync: true } },
  ],
  ['a record', { definition: { baseType: 'detail' }, expected: {} }],
  ['a changed record', { definition: { baseType: 'detail' }, change: partial, expected: {} }],
  ['a record to which the user returns', { definition: { baseType: 'detail' }, isReturning: true }],
  [
    'a changed record to which the user returns',
    {
      definition: { baseType: 'detail' },
      isReturning: true,
      change: partial,
      expected: { backgroundSync: true, partialLoad: true },
    },
  ],
  ['a dynamic screen', { definition: { isDynamic: true }, expected: {} }],
  ['a dashboard that was open before', { definition: { baseType: 'dashboard' } }],
])('what %s loads', (_case, { definition, isLoaded = true, isReturning = false, change, expected }) => {
  Object.assign(app, { config: { ui: { forceListReload: false } } });
  const context = { isDataFetched: () => isLoaded };
  const layout = { context, needLoadParams: change, getDefinition: () => definition };
  expect(getLoadOptions(layout as unknown as ScreenLayout, isReturning)).toEqual(expected);
});
