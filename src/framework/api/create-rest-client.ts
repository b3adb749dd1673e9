import { app } from '../app';
import { RestClient } from './rest-client';
import { createMemoryStore, HASH_KEYS, type TokenStore } from './tokens';

/** Creates the client that the configuration describes. On a phone, the keychain must have been read before. */
export function createRestClient(): RestClient {
  const { serverUrl, platform, clientID, serverTimeout, disableBulkApi, authStore, debugKorvelApi } =
    app.config;
  const client = new RestClient({
    serverUrl,
    platform,
    clientID,
    disableBulkApi,
    timeout: serverTimeout,
    keyValueStore: authStore === 'keychain' ? app.keychain : createPageStore(),
    defaultErrorHandler: (error) => app.error.handleHttpError(error),
  });
  client.debug = debugKorvelApi;
  return client;
}

/**
 * Without a keychain, tokens only live as long as the page: the cache would store them in the clear. It does have the
 * hashes that tell the server what the app knows.
 */
function createPageStore(): TokenStore {
  const tokens = createMemoryStore();
  return { ...tokens, get: (key) => (HASH_KEYS.includes(key) ? app.cache.get(key) : tokens.get(key)) };
}
