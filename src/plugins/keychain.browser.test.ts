import { afterEach, beforeEach, expect, test } from 'vitest';
import { keychain as phoneKeychain } from '../../phone/keychain';
import { standInPhone } from '../../phone/stand-in-phone';
import { createConfig } from '../app/config/config';
import { app } from '../framework/app';
import { Keychain } from './keychain';

beforeEach(() => {
  app.config = createConfig();
  window.nativeBridge = standInPhone({ Keychain: phoneKeychain });
});

afterEach(() => sessionStorage.clear());

test('secrets are available after they were fetched, until they are deleted', async () => {
  const keychain = new Keychain();
  keychain.set('AuthAccessToken', 't1');
  keychain.setWithNoCache('password', 'secret');
  expect([keychain.get('AuthAccessToken'), keychain.get('password')]).toEqual(['t1', undefined]);

  const restarted = new Keychain();
  expect(await restarted.fetchWithNoCache('password')).toBe('secret');
  // No `DownloadToken` was stored, so its fetch adds nothing to `oauth`. The password is absent
  // too, because it was read without the cache.
  for (const key of ['AuthAccessToken', 'DownloadToken']) await restarted.fetch(key);
  expect(restarted.oauth).toEqual({ AuthAccessToken: 't1' });

  restarted.cut('AuthAccessToken');
  expect(restarted.get('AuthAccessToken')).toBeUndefined();
  expect(await restarted.fetchWithNoCache('AuthAccessToken')).toBeUndefined();
});
