/*
 * Checks which taps on a post open its page. The dashlet's requests are answered in order,
 * connectors first, so that a post with a link in its text can appear before the clicks.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

test('opens the page of a post with a tap, but not when the tap is on a link', async () => {
  const network = startDashlets();
  const openUrl = vi.spyOn(app.deviceServices, 'openUrl').mockResolvedValue();
  setDashboard([{ id: 'x', view: { type: 'twitter', twitter: 'bo' } }]);
  app.controller.navigate('Dashboards/d1/x');
  const connector = { eapm_bean: true, test_passed: true, testing_enabled: true };
  await network.answer('connectors', { connectors: { ext_rest_twitter: connector }, _hash: 'h' });
  const user = { name: 'Bo', screen_name: 'bo' };
  await network.answer('connector/twitter', [
    { id_str: '7', text: 'New ovens: https://ovens.example', user },
  ]);
  await page.getByRole('link').click();
  expect(openUrl).not.toHaveBeenCalledWith(expect.stringContaining('/bo/status/7'));
  // Clicks near the corner, on the words before the link. The default is the middle, which the
  // link may cover.
  await page.getByText('New ovens').click({ position: { x: 3, y: 3 } });
  expect(openUrl).toHaveBeenLastCalledWith(expect.stringContaining('/bo/status/7'));
});
