import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { mailPdf } from './record-pdf';

/** Whether the user is still on the screen of the record. */
const isOnShow = vi.fn(() => true);
const controller = { layoutManager: { watchShown: () => isOnShow } };

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('waits for a PDF that arrives slowly, unless the user leaves, but uncovers the screen when the server falls silent', async () => {
  startApp();
  const overlayManager = { show: vi.fn(), hide: vi.fn() };
  const emailParticipants = { sendEmailAction: vi.fn() };
  Object.assign(app, { controller, network: { type: 'wifi' }, overlayManager, emailParticipants });
  app.api.renewExpiredTokens = async () => {};
  let server: ReadableStreamDefaultController | undefined;
  vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => {
    const start = (controller: ReadableStreamDefaultController) => {
      server = controller;
      signal?.addEventListener('abort', () => controller.error(signal.reason));
    };
    return new Response(new ReadableStream({ start }));
  });
  vi.useFakeTimers();
  const mail = async (pieces: number) => {
    const mailing = mailPdf(app.data.createBean('Quotes', { id: 'q1', billing_account_id: '' }), 'standard');
    await vi.advanceTimersByTimeAsync(1000);
    for (let count = 0; count < pieces; count++) {
      server?.enqueue(new Uint8Array(1));
      await vi.advanceTimersByTimeAsync(40_000);
    }
    return { mailing };
  };
  const slow = await mail(3);
  expect(overlayManager.hide).not.toHaveBeenCalled();
  server?.close();
  await slow.mailing;
  expect(emailParticipants.sendEmailAction).toHaveBeenCalledOnce();

  const late = await mail(1);
  isOnShow.mockReturnValueOnce(false);
  server?.close();
  await late.mailing;
  expect(emailParticipants.sendEmailAction).toHaveBeenCalledOnce();

  const silent = await mail(1);
  await vi.advanceTimersByTimeAsync(40_000);
  await silent.mailing;
  expect(overlayManager.hide).toHaveBeenCalledTimes(3);
  expect(emailParticipants.sendEmailAction).toHaveBeenCalledOnce();
});

test.each([
  ['accepts mail', {}, 1],
  ['is invalid', { invalid_email: true }, 0],
  ['has opted out', { opt_out: true }, 0],
])('a PDF goes to the billed account if its only address %s: %o', async (_what, flags, count) => {
  const network = startApp();
  const [sendEmailAction, show] = [vi.fn(), vi.fn()];
  Object.assign(app, {
    controller,
    network: { type: 'wifi' },
    alert: { show, dismiss: vi.fn() },
    overlayManager: { show: vi.fn(), hide: vi.fn() },
    emailParticipants: { sendEmailAction },
  });
  app.api.renewExpiredTokens = async () => {};
  vi.stubGlobal('fetch', async () => new Response('PDF'));
  const mailing = mailPdf(app.data.createBean('Quotes', { id: 'q1', billing_account_id: 'a1' }), 'standard');
  const email = [{ email_address: 'a@x.example', ...flags }];
  await network.answer('Accounts/a1', { id: 'a1', name: 'Mill', email });
  await mailing;
  expect(sendEmailAction.mock.lastCall?.[1].recipients.to_collection).toHaveLength(count);
  expect(JSON.stringify(show.mock.calls).includes('Mill')).toBe(!count);
});
