import { expect, test } from 'vitest';
import { PANELS_KEYS } from '../list/list-layout';
import { type Arrangement, arrange, moveField, POOL, swapFields, toLayout } from './layout-moves';

const { main, sidebar } = PANELS_KEYS;
const FIELDS = [...'nabcdsxyz'].map((name) => ({ name, label: name }));

/** "n, abc | s" is a row with n above a row with a, b and c, and s at the side. */
function read(text: string): Arrangement {
  const [mainRows = '', sideRows = ''] = text.split('|').map((panel) => panel.trim());
  const toRows = (rows: string) =>
    rows ? rows.split(',').map((row) => [...row.trim()].map((name) => ({ name }))) : [];
  const panels = [
    { name: main, fields: toRows(mainRows) },
    { name: sidebar, fields: toRows(sideRows) },
  ];
  return arrange({ panels }, FIELDS);
}

function write(arrangement: Arrangement): string {
  const toText = (rows: { name: string }[][]) =>
    rows.map((row) => row.map(({ name }) => name).join('')).join(', ');
  return Object.values(arrangement).map(toText).join(' | ');
}

test.each([
  ['into a new row', 'n, ab | s', 'a', { panel: main, row: 2 }, 'n, b, a | s | cdxyz'],
  ['to the end of a row', 'n, ab | s', 'x', { panel: main, row: 1 }, 'n, abx | s | cdyz'],
  ['forward in its row', 'n, abc | s', 'a', { panel: main, row: 1, index: 2 }, 'n, bac | s | dxyz'],
  ['back in its row', 'n, abc | s', 'c', { panel: main, row: 1, index: 0 }, 'n, cab | s | dxyz'],
  ['to its own position', 'n, abc | s', 'b', { panel: main, row: 1, index: 2 }, 'n, abc | s | dxyz'],
  ['out of a row, which remains', 'n, a, b | s', 'a', POOL, 'n, , b | s | acdxyz'],
  ['out of the last row at the side', 'n | s, , a', 'a', POOL, 'n | s | abcdxyz'],
  ['that does not exist', 'n | s', '?', POOL, 'n | s | abcdxyz'],
])('moves a field %s', (_where, before, name, place, after) => {
  expect(write(moveField(read(before), name, place))).toBe(after);
});

test('swaps two fields, also with the pool', () => {
  expect(write(swapFields(read('n, ab | s'), 'a', 's'))).toBe('n, sb | a | cdxyz');
  expect(write(swapFields(read('n, ab | s'), 'n', 'z'))).toBe('z, ab | s | cdxyn');
});

test('saves the fields row by row, without fields that no longer exist', () => {
  const { panels, fields, isSavedByUser } = toLayout(read('n, ab, , c | s, ?d'), true);
  expect(panels.map((panel) => panel.fields.map((row) => row.length))).toEqual([
    [1, 2, 0, 1],
    [1, 1],
  ]);
  expect([fields.map(({ name }) => name).join(''), isSavedByUser]).toEqual(['nsabdc', true]);
});
