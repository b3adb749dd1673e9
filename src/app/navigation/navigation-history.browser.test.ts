/*
 * Runs the navigation history against the real `location` and `history` of a browser. Tests open
 * an address with `load`, move through the app or the browser, and compare the screens in `shown`
 * with the address. Stopping the router and loading without an address acts as a reload, because
 * the browser keeps `history.state`. The browser reports moves later, so the tests poll for their
 * effect.
 */
import { afterEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setUpNavigation, type World } from './test-app';

afterEach(() => app.router.stop());

/** Loads the page with an address. Without one, reloads the present address. */
function load(hash?: string, changes?: Partial<World>) {
  // The null state removes the stored trail, so the address counts as typed. An empty string would
  // skip this, so callers pass "#" for an empty address.
  if (hash) history.replaceState(null, '', hash);
  const world = setUpNavigation(changes);
  app.router.start();
  return world;
}

test("mirrors the screen in the browser's address, and handles the browser's Back button", async () => {
  const { shown } = load('#Accounts');
  app.controller.navigate('Accounts/1');
  app.controller.navigate('Accounts/1/edit');
  expect(location.hash).toBe('#Accounts/1/edit');
  for (const expected of ['#Accounts/1', '#Accounts']) {
    history.back();
    await expect.poll(() => shown.at(-1)).toBe(expected);
    expect(location.hash).toBe(expected);
  }
  // There is no screen before the first one. The user stays in the app.
  const { length } = shown;
  // No new screen appears here that the test could poll for, so it waits for the browser's event.
  const moved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  history.back();
  await moved;
  expect(shown).toHaveLength(length);
  expect(location.hash).toBe('#Accounts');
});

test('keeps the screen and the way back after reloads and a new sign-in, and opens a typed address', async () => {
  load('#Accounts');
  app.controller.navigate('Contacts/2');
  app.router.stop();
  // The address is the one shown before, so the history keeps the browser's state with its trail.
  // The next load finds "#Accounts" there.
  load(undefined, { isSignedIn: false });
  app.router.stop();
  const { shown } = load();
  expect(shown).toEqual(['#Contacts/2']);
  history.back();
  await expect.poll(() => shown.at(-1)).toBe('#Accounts');
  location.hash = '#Contacts';
  await expect.poll(() => shown).toEqual(['#Contacts/2', '#Accounts', '#Contacts']);
});

test.each([
  ['', ['#Contacts/create']],
  ['#Accounts/1', ['#Contacts/create', '#Accounts/1']],
])(
  'opens the form on which the app was closed, also if it was started with the address "%s"',
  async (link, expected) => {
    history.replaceState(null, '', link || '#');
    const { shown } = setUpNavigation();
    // Has to come before the start, which reads the trail from the browser. `resume` stores the
    // start screen there, so Back leads to "#Accounts" although it wasn't shown before.
    app.navigation.history.resume({ url: '#Contacts/create', openings: [] });
    app.router.start();
    await expect.poll(() => shown).toEqual(expected);
    history.back();
    await expect.poll(() => shown.at(-1)).toBe('#Accounts');
  },
);

test("forgets the last user's screen for another one, also after reloads, but not a link", () => {
  const reloadSignedOut = (hash?: string) => {
    app.router.stop();
    load(hash, { isSignedIn: false });
  };
  load('#Contacts/2');
  reloadSignedOut();
  reloadSignedOut();
  expect(location.hash).toBe('#Contacts/2');
  app.navigation.history.forgetAddress();
  expect(location.hash).toBe('');
  // A new address comes without `wasShown`, so it counts as a link and `forgetAddress` leaves it
  // alone.
  reloadSignedOut('#Contacts/3');
  reloadSignedOut();
  app.navigation.history.forgetAddress();
  expect(location.hash).toBe('#Contacts/3');
});

test('opens a link to the screen below the explanation why another one is missing', async () => {
  const { shown } = load('#Accounts');
  // One screen comes from `load` and one from each round. The second round shows that the link
  // works again after the refused address is cleared.
  for (const count of [2, 3]) {
    app.navigation.history.showRefused('#Gadgets/create');
    location.hash = '#Accounts';
    await expect.poll(() => shown).toEqual(Array(count).fill('#Accounts'));
    app.navigation.history.showRefused();
    expect(location.hash).toBe('#Accounts');
  }
});

// The second address has an incomplete percent sequence, the third names something that every
// object inherits, and the last is over 10,000 characters long. `%#` prints the row's index in
// place of the address.
test.each(['', '#%E0%A4%A', '#__proto__', `#Accounts/${'x/'.repeat(5000)}`])(
  'opens the start screen when the address names none (%#)',
  (hash) => {
    const { shown } = load(hash || '#');
    expect(shown).toEqual(['#Accounts']);
    expect(location.hash).toBe('#Accounts');
  },
);
