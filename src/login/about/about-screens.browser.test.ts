/*
 * Renders the about and error screens in a real browser and checks what the user can see and where
 * the link leads. Each test starts from the same site address, which the error test then replaces
 * with one that ends in a slash.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setUpScreens, showScreen } from '../test-screen';
import { AboutView } from './about-view';
import { ErrorView } from './error-view';

beforeEach(() => {
  setUpScreens({
    siteUrl: 'https://crm.example',
    loginSettings: { defaultServerUrl: 'https://crm.example' },
  });
});

test('the about screen tells the server before the sign-in, and whom to write to after three swipes', async () => {
  const { $el } = showScreen(AboutView, 'About');
  await expect.element(page.getByText('crm.example', { exact: true })).toBeVisible();
  const address = page.getByText('support@korvelcrm.example');
  // Visibility is read right after each swipe, without waiting. The third swipe reveals the
  // address, and a fourth must not hide it again.
  const visible = [1, 2, 3, 4].map(() => {
    $el.find('.support_website').trigger('swipeRight');
    return address.element().checkVisibility();
  });
  expect(visible).toEqual([false, false, true, true]);
});

// Status 403 has a label of its own, while 404 has none and falls back to the general title.
test.each([
  [403, 'Access not authorized.'],
  [404, 'Error'],
])('the screen for status %i says "%s" and leads to the website', async (code, text) => {
  app.config.siteUrl = 'https://crm.example/';
  showScreen(ErrorView, 'Error', { code, showGeneralError: true, korvelRoute: 'Gadgets/1' });
  await expect.element(page.getByText(text)).toBeVisible();
  const link = page.getByRole('link').element();
  expect(link.getAttribute('href')).toBe('https://crm.example/?mobile=0#Gadgets/1');
});
