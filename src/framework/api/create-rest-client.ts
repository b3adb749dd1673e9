import { app } from '../app';
import { RestClient } from './rest-client';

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
    // Without a keychain, tokens only live as long as the page: the cache would store them in the clear.
    keyValueStore: authStore === 'keychain' ? app.keychain : undefined,
    defaultErrorHandler: (error) => app.error.handleHttpError(error),
  });
  client.debug = debugKorvelApi;
  return client;
}
