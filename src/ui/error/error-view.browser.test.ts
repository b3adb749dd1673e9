/*
 * Renders the error view into the real page and checks what the user gets: a label chosen from the
 * options, a link to the website, and a retry button that ends in a router refresh.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { ErrorView } from './error-view';

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  app.config.siteUrl = 'https://crm.example/';
});

function show(options: object): void {
  const view = app.view.createView({ ...options, name: ErrorView });
  document.body.replaceChildren(view.el);
  view.render();
}

// Status 404 has no label of its own in the view, so it shows the default one.
test.each([
  [403, 'ERR_MOBILE_NOT_AUTHORIZED'],
  [404, 'ERR_GENERIC_TITLE'],
])('shows for status %i "%s" and a link to the website', async (code, label) => {
  show({ code, showGeneralError: true, korvelRoute: 'Gadgets/1' });
  await expect.element(page.getByText(label)).toBeVisible();
  const link = page.getByRole('link').element();
  expect(link.getAttribute('href')).toBe('https://crm.example/?mobile=0#Gadgets/1');
});

test('a screen whose code failed to load can be tried again', async () => {
  const refresh = vi.fn();
  // The retry handler reads app.router only when clicked, so the stub can be put in place after
  // setup.
  Object.assign(app, { router: { refresh } });
  show({ canTryAgain: true });
  await expect.element(page.getByText('ERROR_LOAD_SCREEN')).toBeVisible();
  await page.getByRole('button', { name: 'LBL_TRY_AGAIN' }).click();
  expect(refresh).toHaveBeenCalledOnce();
});
