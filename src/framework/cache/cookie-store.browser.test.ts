/*
 * Takes one cookie through its life, from before the frame exists until it is cut.
 */
import { expect, test } from 'vitest';
import { CookieStore } from './cookie-store';

test('keeps values in the cookies of another page of the site', async () => {
  const store = new CookieStore();
  expect(store.get('name')).toBeUndefined();
  await new Promise<void>((resolve) => store.initAsync(resolve));
  store.set('name', 'a=b; c');
  // The frame notices changes from outside with a short delay.
  await expect.poll(() => store.get('name')).toBe('a=b; c');
  // The cookie's path ends in cookie.html, so only the page in the frame sees it.
  expect(document.cookie).not.toContain('name');
  store.cut('name');
  await expect.poll(() => store.has('name')).toBe(false);
});
