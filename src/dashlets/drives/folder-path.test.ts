import { expect, test, vi } from 'vitest';
import { type FolderEntry, isFolderExisting, locateFolders, OWN_ROOT, readPath } from './folder-path';
import { providerRules, toProvider } from './provider-rules';

test.each([
  ['google', 'google', 'name modifiedTime', true],
  ['onedrive', 'onedrive', 'name', true],
  ['dropbox', 'dropbox', 'name modifiedTime', false],
  [undefined, 'google', 'name modifiedTime', true],
])('the drive "%s" is %s, sorted by %s', (value, provider, fields, findsFoldersByName) => {
  expect(toProvider(value)).toBe(provider);
  const rules = providerRules[toProvider(value)];
  expect([rules.sortFields.join(' '), rules.findsFoldersByName]).toEqual([fields, findsFoldersByName]);
});

test.each([
  [[OWN_ROOT], [OWN_ROOT]],
  [JSON.stringify([OWN_ROOT]), [OWN_ROOT]],
  [[{ name: 'My files', id: 'root' }], [OWN_ROOT]],
  ['', []],
  [undefined, []],
])('reads a path from %j', (value, path) => {
  expect(readPath(value)).toEqual(path);
});

test.each([
  ['a b c', 'a b c', 3],
  ['a', 'a', 2],
  // "c" exists, but not inside "b".
  ['a c', 'a', 2],
  ['b c', '', 1],
])('looks up the folders a/b/c with %s in the drive and finds "%s"', async (present, found, requests) => {
  const find = vi.fn(async ({ name }: FolderEntry) =>
    present.split(' ').includes(name) ? { id: `id-${name}` } : undefined,
  );
  const path = await locateFolders([OWN_ROOT, { name: 'a' }, { name: 'b' }, { name: 'c' }], find);
  const names = path
    .slice(1)
    .filter(isFolderExisting)
    .map(({ name }) => name);
  expect([names.join(' '), find.mock.calls.length]).toEqual([found, requests]);
});

test('follows a path that starts below the root', async () => {
  const find = vi.fn(async () => ({ id: 'a1' }));
  expect(await locateFolders([{ name: 'a' }], find)).toEqual([{ name: 'a', folderId: 'a1' }]);
  expect(find).toHaveBeenCalledWith({ name: 'a' }, OWN_ROOT);
});
