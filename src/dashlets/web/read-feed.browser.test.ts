/*
 * Checks how posts are loaded, from the account name to the finished posts or the error, against a
 * fake network. Where requests are answered, the test starts the read without awaiting it, answers
 * in the order in which the code asks, connectors before posts, and awaits the result last.
 * Awaiting the read first would block the test, as nothing would answer.
 */
import { beforeEach, expect, test } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { ExplainedError } from '../base/explained-error';
import { getFeedAccount, readFeed } from './read-feed';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

const connector = { eapm_bean: true, test_passed: true, testing_enabled: true };
const answerConnectors = (members: object) =>
  network.answer('connectors', { connectors: { ext_rest_twitter: members }, _hash: 'h' });
const read = (account: string) => readFeed(account, 5, (url) => app.api.callAsync('read', url));

test('uses the name of a record without spaces as its account, and escapes it in the URL', async () => {
  const account = getFeedAccount(app.data.createBean('Accounts', { name: 'Blue River/A?' }));
  const feed = read(account);
  await answerConnectors(connector);
  const { url } = await network.next('connector/twitter');
  // The space is removed before the escaping, so "Blue River/A?" becomes "BlueRiver%2FA%3F". The
  // last "?" starts the query.
  expect(url).toContain('/connector/twitter/BlueRiver%2FA%3F?');
  await network.answer('connector/twitter', [
    {
      id_str: '1',
      created_at: 'Fri Jun 05 09:30:00 +0000 2026',
      text: 'cut off',
      source: '<a href="x">Web <i>App</i></a>',
      retweeted_status: { user: { screen_name: 'ann' }, text: 'Hello' },
      user: { name: 'Bo', screen_name: 'bo', profile_image_url_https: 'javascript:x' },
    },
  ]);
  expect(await feed).toEqual([
    {
      id: '1',
      name: 'Bo',
      screenName: 'bo',
      picture: undefined,
      text: 'RT @ann: Hello',
      date: new Date('2026-06-05T09:30:00Z'),
      source: 'Web App',
    },
  ]);
});

test('explains why a connection does not work', async () => {
  const feed = read('bo');
  // Attached before the answer arrives, so the rejection already has a handler. Otherwise Vitest
  // would report it as unhandled.
  const failure = expect(feed).rejects.toThrow('The connection to the social network does not work.');
  await answerConnectors({ ...connector, test_passed: false });
  await failure;
});

test("does not blame the server's setup when the server can not be reached", async () => {
  app.network.type = 'none';
  await expect(read('bo')).rejects.not.toBeInstanceOf(ExplainedError);
  app.network.type = 'wifi';
  const feed = read('bo');
  const failure = expect(feed).rejects.toBeInstanceOf(HttpError);
  // A page instead of data makes the lookup fail with an HttpError, which must reach the caller
  // unchanged, not as advice to configure the connector.
  await network.answer('connectors', '<h1>Sign in to the Wi-Fi</h1>');
  await failure;
});

test('retries an unknown account once, after it has reloaded the connectors', async () => {
  const feed = read('bo');
  const failure = expect(feed).rejects.toThrow('No one was found with the name bo');
  await answerConnectors(connector);
  await network.answer('connector/twitter', { error: 'not_found' }, 404);
  // The first 404 is a refusal, so the connectors are requested again before the second attempt.
  // Another 404 ends in the message.
  await answerConnectors(connector);
  await network.answer('connector/twitter', { error: 'not_found' }, 404);
  await failure;
});
