import { afterEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setUpNavigation } from './test-app';

afterEach(() => app.router.stop());

/** Loads the page with an address, or once more with the one that it has. */
function load(hash?: string) {
  if (hash) history.replaceState(null, '', hash);
  const world = setUpNavigation();
  app.router.start();
  return world;
}

test("the browser shows the screen, and its Back is the app's", async () => {
  const { shown } = load('#Accounts');
  app.controller.navigate('Accounts/1');
  app.controller.navigate('Accounts/1/edit');
  expect(location.hash).toBe('#Accounts/1/edit');
  for (const expected of ['#Accounts/1', '#Accounts']) {
    history.back();
    await expect.poll(() => shown.at(-1)).toBe(expected);
    expect(location.hash).toBe(expected);
  }
  // Behind the first screen there is nothing: the user stays in the app.
  const { length } = shown;
  const moved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  history.back();
  await moved;
  expect(shown).toHaveLength(length);
  expect(location.hash).toBe('#Accounts');
});

test('a reload keeps the screen and the way back, and a typed address opens another screen', async () => {
  load('#Accounts');
  app.controller.navigate('Contacts/2');
  app.router.stop();
  const { shown } = load();
  expect(shown).toEqual(['#Contacts/2']);
  history.back();
  await expect.poll(() => shown.at(-1)).toBe('#Accounts');
  location.hash = '#Contacts';
  await expect.poll(() => shown).toEqual(['#Contacts/2', '#Accounts', '#Contacts']);
});

test.each(['', '#%E0%A4%A', '#__proto__', `#Accounts/${'x/'.repeat(5000)}`])(
  'the page starts with the first screen when its address says nothing (%#)',
  (hash) => {
    const { shown } = load(hash || '#');
    expect(shown).toEqual(['#Accounts']);
    expect(location.hash).toBe('#Accounts');
  },
);
