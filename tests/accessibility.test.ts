/*
 * Goes through the app as people do who rely on a screen reader or a keyboard. The first journey
 * searches screen after screen for barriers, in each look; the others follow the focus. Within a
 * journey, each step starts from the screen where the one before has ended, so steps can't be
 * moved freely. The focus is polled, since it may move some time after the key press.
 */
import { expect } from 'vitest';
import { findBarriers, LOOKS, wear } from './barriers.ts';
import { enter, getTitle, journey, signIn } from './journey.ts';

// The findings are collected and compared only at the end, so one run shows the barriers of all
// the screens instead of stopping at the first.
journey.for(LOOKS)('the main screens are accessible on a %s in the %s theme', async (look, { app, page }) => {
  // Playwright refuses to click when several elements match, so this takes the last one in the
  // document.
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  await wear(page, look);
  const barriers: Record<string, string[]> = {};
  // The landmark has to be something that the screen before doesn't show, or else that one would
  // be examined again. Each screen needs its own name, because a repeated one would overwrite the
  // earlier findings.
  const check = async (screen: string, landmark: { waitFor(): Promise<void> }) => {
    await landmark.waitFor();
    barriers[screen] = await findBarriers(page);
  };
  await check('login', page.getByLabel('Password'));
  // The other users have already accepted cookies.
  await page.getByLabel('Username').fill('teresa');
  await page.getByLabel('Password').fill('teresa');
  await button('Log In').click();
  await check('consent', button('Continue'));
  await button('Continue').click();
  await check('caller id', button('Enable'));
  await button('Later in the settings').click();
  await check('setup', button('Skip'));
  await button('Skip').click();
  await check('search', page.locator('article').first());
  await button('Main menu').click();
  await check('menu', page.getByRole('link', { name: 'Accounts' }));
  await page.getByRole('link', { name: 'Accounts' }).click();
  await check('list', page.getByRole('button', { name: 'Amber Coast Press', exact: true }));
  await page.getByRole('button', { name: 'More: Amber Coast Press' }).press('Enter');
  await check('actions of an item', button('Delete'));
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Amber Coast Press', exact: true }).click();
  await check('record', page.getByRole('tab', { name: 'Related' }));
  await button('Actions').click();
  await check('actions of a record', button('Share'));
  await button('Create a related record').click();
  await check('choice', button('Cancel'));
  await button('Cancel').click();
  await button('Actions').click();
  await button('Edit').click();
  await check('form', page.getByLabel('Name').first());
  await page.goto('/#Dashboards/dashboard-1');
  await check('dashboard', button('Open tasks'));
  await button('What happened').click();
  await check('dashlet', button('My teams'));
  await page.goto('/#Dashboards/dashboard-1');
  await button('Forecast').click();
  await check('forecast', page.getByLabel('Amounts'));
  await page.goto('/#Activities');
  await check('stream', page.getByText('We have won the tender'));
  await button('Share something with your colleagues').click();
  await check('post', page.getByRole('textbox', { name: 'Comment' }));
  await button('Cancel').click();
  await page.goto('/#Emails/create');
  await button('CC').click();
  await check('email with copies', page.getByRole('button', { name: 'CC', pressed: true }));
  await page.goto('/#Accounts/account-1');
  // Offline, the change can't reach the server yet. It is refused only after the connection is
  // back, when the tap is long over, and the app still has to tell the user.
  await page.context().setOffline(true);
  await button('Favorite').click();
  // Has to be set before the phone is online again, or the change might be accepted first.
  await app.fail({ path: 'Accounts/*', status: 422, times: 1 });
  await page.context().setOffline(false);
  await check('refused change', page.getByText('Some of your changes could not be saved on the server.'));
  await page.goto('/#Accounts/gone');
  await check('missing record', page.getByText('This record is gone, or you may not see it.'));
  await page.goto('/#About');
  await check('about', page.getByText('Privacy Policy'));
  await page.goto('/#Nonsense');
  await check('unknown address', page.getByText('Open on the website'));
  // Comes last, because it refuses the session on every path, and the screens above need one.
  await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
  await page.goto('/#Contacts');
  await check('login after the session', page.getByText('Your session expired.'));

  // Expects an empty list for each screen checked, such as `{ login: [], consent: [] }`. A failure
  // thus names the screens along with their barriers.
  expect(barriers).toEqual(Object.fromEntries(Object.keys(barriers).map((screen) => [screen, []])));
});

journey(
  'screen readers go on at the title of each new screen, and at the button of a changed one',
  async ({ page }) => {
    // Playwright focuses the button before it sends Enter, so the focus starts where a keyboard
    // user's would be.
    const press = (name: string) => page.getByRole('button', { name, exact: true }).last().press('Enter');
    const expectFocus = (name: string) => expect.poll(() => page.locator(':focus').innerText()).toBe(name);
    await signIn(page, 'sally');
    await expectFocus('Caller ID');
    await press('Later in the settings');
    await expectFocus('Enable Face ID');
    await press('Skip');
    await page.goto('/#Dashboards/dashboard-1');
    // Going back and waiting for the title of the dashboard ensures that the next dashlet is
    // looked for there.
    for (const dashlet of ['Open tasks', 'What happened']) {
      await press(dashlet);
      await expectFocus(dashlet);
      await press('All dashlets');
      await getTitle(page, 'My day').waitFor();
    }
    await press('Main menu');
    await page.getByRole('link', { name: 'Reports', exact: true }).press('Enter');
    await press('Value of open deals (table)');
    // These buttons change the screen without leaving it, so the focus has to stay on them. The
    // count is 1 only if the focused element is itself the pressed button.
    for (const name of ['Table', 'Chart']) {
      await press(name);
      const button = page.getByRole('button', { name, pressed: true });
      await expect.poll(() => button.and(page.locator(':focus')).count()).toBe(1);
    }
    await page.goto('/#Accounts');
    // Browsers have no `longTap` event of their own, so the test sends it directly.
    await page.locator('article').first().dispatchEvent('longTap');
    await press('Cancel');
    await expectFocus('Accounts');
    await page.goto('/#Accounts/gone');
    await page.getByText('This record is gone, or you may not see it.').waitFor();
    await expectFocus('Account');
  },
);

journey('a keyboard selects several records', async ({ page }) => {
  await enter(page, 'sally');
  await page.goto('/#Contacts');
  await getTitle(page, 'Contacts').waitFor();
  const focused = page.locator(':focus');
  // The phone may show the few contacts that it knows, until the server's first page takes their place.
  await page.getByRole('article').nth(9).waitFor();
  await page.getByRole('article').getByRole('button').first().focus();
  // The first Tab of a round goes from an item to its select button, and the last one on to the
  // next item, where the second round starts.
  for (const count of [1, 2]) {
    await page.keyboard.press('Tab');
    await expect.poll(() => focused.getAttribute('aria-label')).toMatch(/^Select/);
    await page.keyboard.press('Space');
    await page.getByText(`${count} selected`).waitFor();
    await page.keyboard.press('Tab');
  }
  expect(await page.getByRole('button', { name: /^Select/, pressed: true }).count()).toBe(2);
});

journey(
  'the focus goes on at the next record after a deletion, and at a refused password',
  async ({ page }) => {
    const focused = page.locator(':focus');
    await page.getByLabel('Username').fill('sally');
    await page.getByLabel('Password').fill('wrong');
    await page.keyboard.press('Enter');
    // After a refused login, the user can type the password again at once.
    await expect.poll(() => focused.getAttribute('id')).toBe('password');
    await page.getByText('Invalid username or password.').waitFor();
    await enter(page, 'sally');
    await page.goto('/#Contacts');
    await getTitle(page, 'Contacts').waitFor();
    const titles = page.getByRole('article').locator('.list-item__title');
    await titles.nth(2).waitFor();
    // The names are read before anything is deleted, because the list shrinks afterwards.
    const [first = '', second = '', third = ''] = await titles.allInnerTexts();
    await page.getByRole('button', { name: `More: ${first}` }).press('Enter');
    await page.getByRole('button', { name: 'Favorite' }).press('Enter');
    // Nothing was deleted here, so the focus returns to the button that opened the actions.
    await expect.poll(() => focused.getAttribute('aria-label')).toBe(`More: ${first}`);
    // With the contacts A, B and C, deleting A has to lead to B, and then deleting B to C.
    for (const [name, next] of [
      [first, second],
      [second, third],
    ]) {
      await page.getByRole('button', { name: `More: ${name}` }).press('Enter');
      await page.getByRole('button', { name: 'Delete' }).press('Enter');
      // The first Delete only opens a dialog. Searching inside it finds the button that confirms,
      // and not the action of the same name.
      await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).press('Enter');
      await expect.poll(() => focused.innerText()).toBe(next);
    }
  },
);
