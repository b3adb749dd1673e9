import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { Analytics } from './analytics';

test('describes the user and the server, and reports only the allowed events', () => {
  startApp({ user: { site_user_id: 'u7', roles: [], licenses: ['SELL', 'SERVE'] } });
  app.augment('clientInfo', {
    app: { name: 'app', rebrandName: 'tarvo', version: '61.0', sdkVersion: '61.0.1-1-2', isNative: true },
    device: { platform: 'ios' },
    browser: { userAgent: '' },
  });
  const analytics = new Analytics();
  analytics.client = { initialize: vi.fn(), track: vi.fn() };
  analytics.trackEvent('maps_openMap');
  analytics.initialize();
  expect(analytics.client.initialize).toHaveBeenCalledWith({
    visitor: expect.objectContaining({
      id: 'u7',
      roles: 'no_roles',
      licenses: 'SELL,SERVE',
      mobile_platform: 'ios',
    }),
    account: expect.objectContaining({
      version: '13.1.0',
      si_tier: 'unknown_si_tier',
      si_rli_enabled: 'unknown_rli_enabled',
      si_license_sell: false,
    }),
  });
  app.config.scheme = 'e2e';
  analytics.initialize();
  analytics.trackEvent('maps_openRoute');
  expect(vi.mocked(analytics.client.track).mock.calls).toEqual([['tarvo_maps_openMap', undefined]]);
});
