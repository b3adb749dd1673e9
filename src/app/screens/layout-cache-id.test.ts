import { expect, test } from 'vitest';
import { canKeepLayout, getLayoutCacheId } from './layout-cache-id';
import type { LayoutDefinition, PlacedDefinition } from './screen-options';

// The test doesn't depend on the pane.
const pane = { layoutRef: null } as PlacedDefinition['appendTo'];
const place = (definition: LayoutDefinition): PlacedDefinition => ({ ...definition, appendTo: pane });

const list = { baseType: 'list', module: 'Accounts', isRootScreen: true };

test.each<[string, LayoutDefinition, LayoutDefinition, boolean]>([
  ['for the same list', list, { isRootScreen: true, module: 'Accounts', baseType: 'list' }, true],
  ['with other data and beside a record', list, { ...list, data: { a: 1 }, isRecordVisible: true }, true],
  ['for another module', list, { ...list, module: 'Contacts' }, false],
  ['in the other pane', list, { ...list, isRootScreen: undefined, isRecordScreen: true }, false],
  ['that a caller has chosen', { layoutClass: class {} as never }, { layoutClass: class {} as never }, false],
])('reuses a layout %s: %s', (_case, first, second, isSame) => {
  expect(getLayoutCacheId(place(first)) === getLayoutCacheId(place(second))).toBe(isSame);
});

test.each<[LayoutDefinition, boolean]>([
  [list, true],
  [{ baseType: 'edit' }, false],
  [{ ...list, isDynamic: true }, false],
  [{ ...list, cacheDisabled: true }, false],
  [{ ...list, subType: 'pickerlist' }, false],
])('caches the layout %j: %s', (definition, isKept) => {
  expect(canKeepLayout(place(definition))).toBe(isKept);
});
