import { app } from '../app';
import { RestClient } from './rest-client';

/** Makes the client that the configuration describes. A phone has read its keychain before. */
export function createRestClient(): RestClient {
  const { serverUrl, platform, clientID, serverTimeout, disableBulkApi, authStore, debugKorvelApi } =
    app.config;
  const client = new RestClient({
    serverUrl,
    platform,
    clientID,
    disableBulkApi,
    timeout: serverTimeout,
    // Without a keychain the tokens end with the page: the cache would keep them in the clear.
    keyValueStore: authStore === 'keychain' ? app.keychain : undefined,
    defaultErrorHandler: (error) => app.error.handleHttpError(error),
  });
  client.debug = debugKorvelApi;
  return client;
}
