import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { mailPdf } from './record-pdf';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('uncovers the screen when the server never sends the PDF', async () => {
  startApp();
  const overlayManager = { show: vi.fn(), hide: vi.fn() };
  Object.assign(app, { overlayManager });
  app.api.renewExpiredTokens = async () => {};
  const waiting = new AbortController();
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(waiting.signal);
  const fetchNothing = vi.fn(
    (_url: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', reject)),
  );
  vi.stubGlobal('fetch', fetchNothing);
  const mailing = mailPdf(app.data.createBean('Quotes', { id: 'q1', billing_account_id: '' }), 'standard');
  await expect.poll(() => fetchNothing.mock.calls.length).toBe(1);
  expect(overlayManager.hide).not.toHaveBeenCalled();
  waiting.abort();
  await mailing;
  expect(overlayManager.hide).toHaveBeenCalledOnce();
});
