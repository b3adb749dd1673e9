/*
 * Checks the way from a typed call to `window.nativeBridge` and back: one answer settles a
 * promise, while a listener's callback can run many times. Each test sets its own bridge first, as
 * it is read at the time of the call.
 */
import { expect, test, vi } from 'vitest';
import { standInPhone } from '../../phone/stand-in-phone';
import { callNative, listenToNative } from './native-bridge';
import type { ConnectionType } from './platform-calls';

test('a call reaches the phone and returns its answer', async () => {
  window.nativeBridge = standInPhone({ SMSComposer: { showSMSComposer: ({ body }) => (body ? 1 : 0) } });
  expect(await callNative('SMSComposer', 'showSMSComposer', { body: 'Hello' })).toBe(1);
});

test('a listener gets every report of the phone', () => {
  const watch = (tell: (type: ConnectionType) => void) => {
    tell('none');
    tell('wifi');
  };
  window.nativeBridge = standInPhone({}, { Network: { watch } });
  const heard = vi.fn();
  listenToNative('Network', 'watch', [], heard, () => {});
  expect(heard.mock.calls).toEqual([['none'], ['wifi']]);
});

test('a call that the phone does not know fails with an error that names it', async () => {
  window.nativeBridge = standInPhone({});
  await expect(callNative('Clipboard', 'copy', 'text')).rejects.toThrow('Clipboard.copy');
  // Without a bridge, nothing could call back, so `exec` reports the failure itself and the
  // promise still settles.
  window.nativeBridge = undefined;
  await expect(callNative('Clipboard', 'copy', 'text')).rejects.toThrow('Clipboard.copy');
});
