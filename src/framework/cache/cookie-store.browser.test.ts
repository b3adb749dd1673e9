import { expect, test } from 'vitest';
import { CookieStore } from './cookie-store';

test('keeps values in the cookies of the page beside the app', async () => {
  const store = new CookieStore();
  expect(store.get('name')).toBeUndefined();
  await new Promise<void>((resolve) => store.initAsync(resolve));
  store.set('name', 'a=b; c');
  // A frame hears of changes from outside a moment later.
  await expect.poll(() => store.get('name')).toBe('a=b; c');
  expect(document.cookie).not.toContain('name');
  store.cut('name');
  await expect.poll(() => store.has('name')).toBe(false);
});
