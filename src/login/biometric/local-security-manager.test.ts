import { beforeEach, expect, it, vi } from 'vitest';
import { standInPhone } from '../../../phone/stand-in-phone';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { PromptOptions } from '../../ui/overlays/dialogs';
import { secrets, setUpLogin, signIn } from '../test-app';

let network: FakeNetwork;

beforeEach(() => {
  network = setUpLogin();
  signIn('sally');
});

// The setting is a sum of bits: 5 is 1 + 4, so login and the passkey's fingerprint are allowed but
// not the passkey itself. With 2, login is no longer allowed, which deletes the stored password.
// Android ignores the setting, so nothing is returned and the password stays.
it.each([
  [5, 'ios', { touchIdForLoginEnabled: true, passkeyEnabled: false, touchIdForPasskeyEnabled: true }, true],
  [2, 'ios', { touchIdForLoginEnabled: false, passkeyEnabled: true }, false],
  [2, 'android', undefined, true],
] as const)('takes the server setting %i on %s for %j', (localSecurityMask, platform, expected, isKept) => {
  app.localSecurityManager.storeCredentials('sally', 'secret');
  app.clientInfo.device.platform = platform;
  const { localSecurity } = app.localSecurityManager.processConfig({ mobile: { localSecurityMask } });
  expect(localSecurity).toEqual(expected && expect.objectContaining(expected));
  expect(secrets.has('password')).toBe(isKept);
});

it.each([
  ['the right password', ['secret'], true, 'secret', 0],
  ['the right password on the last attempt', ['wrong', 'wrong', 'secret'], true, 'secret', 0],
  ['no password', ['wrong', undefined], false, undefined, 0],
  ['too many wrong passwords', ['wrong', 'wrong', 'wrong'], false, undefined, 1],
])('is turned on with %s: %j', async (_what, typed, isOn, held, signOuts) => {
  vi.stubGlobal('window', {
    nativeBridge: standInPhone({ LocalSecurityPlugin: { isTouchIdEnrolled: () => 3 } }),
  });
  vi.mocked(app.dialogs.showConfirm).mockResolvedValue(true);
  // Each prompt takes the next entry of the row. An undefined entry, or none left, presses button
  // 1 without input, which cancels.
  vi.mocked(app.dialogs.showPrompt).mockImplementation(async (_message, { callback }: PromptOptions = {}) => {
    const input1 = typed.shift();
    callback?.({ buttonIndex: input1 ? 2 : 1, input1 });
    // The timer lets the password request go out first, because the fake network can only answer a
    // request that it has received.
    if (input1) setTimeout(() => network.last('me/password').answer({ valid: input1 === 'secret' }));
  });
  // Replaced so that the test can count the sign-outs without performing one. Only the third wrong
  // password causes one; cancelling doesn't.
  const logout = vi.spyOn(app.loginManager, 'logout').mockResolvedValue(true);

  expect(await app.localSecurityManager.performTouchIdSetup()).toBe(isOn);
  expect(app.localSecurityManager.getTempCredential()).toBe(held);
  expect(logout).toHaveBeenCalledTimes(signOuts);
  vi.unstubAllGlobals();
});

// The password belongs to one user at one server address. The same host over plain http counts as
// another address and gets nothing, even though the fingerprint is accepted in every row.
it.each([
  ['sally', 'crm.example', 'secret'],
  ['sally', 'http://crm.example', undefined],
  ['sally', 'other.example', undefined],
  ['jdoe', 'crm.example', undefined],
])('releases the stored password to %s at %s: %s', async (userName, loginUrl, password) => {
  vi.stubGlobal('window', { nativeBridge: standInPhone({ LocalSecurityPlugin: { authenticate: () => 1 } }) });
  app.localSecurityManager.storeCredentials('sally', 'secret');
  app.loginManager.setTempSetting({ loginUrl, useHttps: !loginUrl.startsWith('http:') });
  expect(await app.localSecurityManager.performTouchId(userName)).toBe(password);
  vi.unstubAllGlobals();
});
