import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { setUpScreens, showScreen } from '../../login/test-screen';
import { enterArea } from '../../ui/areas/area-loader';
import about from '.';
import { AboutView } from './about-view';

beforeEach(() => {
  setUpScreens({
    siteUrl: 'https://crm.example',
    loginSettings: { defaultServerUrl: 'https://crm.example' },
  });
  enterArea(about);
});

test('shows the server before sign-in, and the support address after three swipes', async () => {
  const { $el } = showScreen(AboutView, 'About');
  await expect.element(page.getByText('crm.example', { exact: true })).toBeVisible();
  const address = page.getByText('support@korvelcrm.example');
  const visible = [1, 2, 3, 4].map(() => {
    $el.find('.support_website').trigger('swipeRight');
    return address.element().checkVisibility();
  });
  expect(visible).toEqual([false, false, true, true]);
});
