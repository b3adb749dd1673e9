import axe from 'axe-core';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, journey } from './journey.ts';
import { openScreen, SCREENS } from './screens.ts';

/** Each theme, on another device. */
const LOOKS = [
  ['phone', 'light'],
  ['tablet', 'dark'],
] as const;

/** What keeps somebody from reading or using the page as it is now, by rule and place. */
async function findBarriers(page: Page): Promise<string[]> {
  // What still appears is hard to read for a moment.
  await page.waitForFunction(() => {
    const isLasting = ({ effect }: Animation) => effect?.getTiming().iterations === Infinity;
    return document.getAnimations().every((each) => each.playState !== 'running' || isLasting(each));
  });
  await page.evaluate(axe.source);
  const { violations }: axe.AxeResults = await page.evaluate(() => Reflect.get(window, 'axe').run());
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  const barriers = serious.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target}`));
  const labelKeys = (await page.locator('body').innerText()).match(/\b(LBL|ERR|LNK|TPL)_\w+/g) ?? [];
  return [...barriers, ...labelKeys.map((key) => `no text for ${key}`)];
}

/** Loads the app as it looks there. */
async function wear(page: Page, [device, colorScheme]: (typeof LOOKS)[number]): Promise<void> {
  if (device === 'tablet') await page.setViewportSize({ width: 1024, height: 768 });
  await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
  await page.reload();
}

journey.for(LOOKS)('nothing on a %s in the %s theme keeps anybody out', async (look, { app, page }) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  await wear(page, look);
  const barriers: Record<string, string[]> = {};
  const check = async (screen: string, landmark: { waitFor(): Promise<void> }) => {
    await landmark.waitFor();
    barriers[screen] = await findBarriers(page);
  };
  await check('login', page.getByLabel('Password'));
  // The others have agreed to cookies before.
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
  await button('Tell your colleagues something').click();
  await check('post', page.getByRole('textbox', { name: 'Comment' }));
  await button('Cancel').click();
  await page.goto('/#Accounts/gone');
  await check('missing record', page.getByText('This record does not exist any more.'));
  await page.goto('/#About');
  await check('about', page.getByText('Privacy Policy'));
  await page.goto('/#Nonsense');
  await check('unknown address', page.getByText('Open on the website'));
  await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
  await page.goto('/#Contacts');
  await check('login after the session', page.getByText('Your session expired.'));

  expect(barriers).toEqual(Object.fromEntries(Object.keys(barriers).map((screen) => [screen, []])));
});

journey.for(LOOKS)('no kind of screen on a %s in the %s theme keeps anybody out', async (look, { page }) => {
  await wear(page, look);
  await enter(page, 'sally');
  const barriers: string[] = [];
  for (const screen of SCREENS) {
    await openScreen(page, screen);
    barriers.push(...(await findBarriers(page)).map((barrier) => `${screen.flat()}: ${barrier}`));
  }
  expect(barriers).toEqual([]);
});
