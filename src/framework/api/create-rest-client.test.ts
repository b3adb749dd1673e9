/*
 * Checks that a client created from the default configuration finds the hashes in the app's cache.
 */
import { expect, test } from 'vitest';
import { createConfig } from '../../app/config/config';
import { createBucket } from '../../app/stores/test-bucket';
import { app } from '../app';
import { Cache } from '../cache/cache';
import { createRestClient } from './create-rest-client';

test('a web page tells the server which metadata and preferences it has', () => {
  Object.assign(app, { config: createConfig(), cache: new Cache(createBucket()) });
  const client = createRestClient();
  expect([client.getMetadataHash(), client.getUserprefHash()]).toEqual([undefined, undefined]);
  // Set only after the client was created: the hashes are looked up at each call, so later changes
  // reach the client too.
  app.cache.set('meta:hash', 'modules');
  app.cache.set('userpref:hash', 'language');
  expect([client.getMetadataHash(), client.getUserprefHash()]).toEqual(['modules', 'language']);
});
