/*
 * Checks what happens to requests when the server refuses their token or their metadata hash: who
 * waits, what is sent again, and which callbacks run in which order. A new client, network and
 * token store are made before each test, and the client starts with an old access token and a
 * refresh token. Tests send requests, answer them one by one in a chosen order, and compare the
 * shared events list with the expected sequence. Requests answered through network.last stay in
 * network.sent, so its length also proves that nothing was sent twice.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createConfig } from '../../app/config/config';
import { app } from '../app';
import type { HttpError } from './http-error';
import { RestClient } from './rest-client';
import { FakeNetwork } from './test-network';
import { createMemoryStore, type TokenStore } from './tokens';

/**
 * With status 401 this makes the client renew its token, provided that it has a refresh token and
 * the request wasn't already repeated after a renewal.
 */
const EXPIRED = { error: 'invalid_grant', error_message: 'The access token provided is invalid.' };

let network: FakeNetwork;
let client: RestClient;
let keyValueStore: TokenStore;
let events: string[];

beforeEach(() => {
  app.config = createConfig();
  network = new FakeNetwork();
  keyValueStore = createMemoryStore();
  keyValueStore.set('AuthAccessToken', 'old');
  keyValueStore.set('AuthRefreshToken', 'refresh');
  keyValueStore.set('meta:hash', 'h1');
  client = new RestClient({ http: network.http, keyValueStore });
  // Hears the errors of requests that have no error callback of their own. It looks up events when
  // it runs, so it writes to the array assigned below.
  client.defaultErrorHandler = ({ code }) => events.push(`unheard ${code}`);
  events = [];
});

/** Sends a request to an endpoint and records its callbacks. */
function send(name: string, method = 'read') {
  return client.call(method, client.buildURL(name), method === 'read' ? undefined : {}, {
    success: () => events.push(`${name} success`),
    // Shows the server's error code if there is one, such as invalid_grant, and otherwise how the
    // request ended, such as timeout.
    error: (error: HttpError) => events.push(`${name} ${error.code ?? error.textStatus}`),
    complete: () => events.push(`${name} complete`),
  });
}

test('requests with an expired token wait for a new one and are repeated in the order in which they failed', async () => {
  for (const name of ['a', 'b', 'late', 'd']) send(name);
  await network.last('/b').answer(EXPIRED, 401);
  await network.last('/a').answer(EXPIRED, 401);
  await network.last('/d').answer({});
  // The success is reported at once, but completeWithOthers holds back the completion until the
  // renewal is over. That is why 'd complete' comes first in the later list.
  expect(events).toEqual(['d success']);

  expect(network.last()).toMatchObject({ url: '/rest/v10/oauth2/token?platform=mobile', headers: {} });
  expect(network.last().headers).not.toHaveProperty('OAuth-Token');
  await network.last().answer({ access_token: 'new', refresh_token: 'refresh2', download_token: 'download' });
  // This refusal arrives after the renewal. The request carried 'old' while the current token is
  // 'new', so tryLater repeats it at once without another renewal.
  await network.last('/late').answer(EXPIRED, 401);

  expect(network.sent.slice(-3).map(({ url, headers }) => [url, headers])).toEqual(
    ['b', 'a', 'late'].map((name) => [
      `/rest/v10/${name}?platform=mobile`,
      { 'OAuth-Token': 'new', 'X-Metadata-Hash': 'h1' },
    ]),
  );
  for (const name of ['b', 'a', 'late']) await network.last(`/${name}`).answer({});
  expect(events.slice(1)).toEqual([
    'd complete',
    'b success',
    'b complete',
    'a success',
    'a complete',
    'late success',
    'late complete',
  ]);
  // Four first attempts, one renewal and three repeated requests.
  expect(network.sent).toHaveLength(8);
  expect([client.getOAuthToken(), client.getRefreshToken(), client.getDownloadToken()]).toEqual([
    'new',
    'refresh2',
    'download',
  ]);
});

test('a server that refuses to renew the token ends the session, and all waiting requests fail', async () => {
  client.setRefreshTokenErrorCallback(() => events.push('sign-in lost'));
  send('a');
  send('b');
  client.call('read', '/c');
  for (const name of ['a', 'b', 'c']) await network.last(`/${name}`).answer(EXPIRED, 401);
  await network.last('token').answer({ error: 'invalid_grant' }, 400);
  // All errors are reported before the first completion, and the sign-in callback comes last. The
  // request to /c has no callbacks, so its error reaches the default handler and it leaves no
  // completion here.
  expect(events).toEqual([
    'a invalid_grant',
    'b invalid_grant',
    'unheard invalid_grant',
    'a complete',
    'b complete',
    'sign-in lost',
  ]);
  expect(client.isAuthenticated()).toBe(false);
  expect(network.sent).toHaveLength(4);
});

// The rows hold functions because they are evaluated when the tests are collected, before
// beforeEach has created the network.
test.each<[what: string, end: () => Promise<void>, heard: string]>([
  ['a lost connection', () => network.last('token').fail('timeout'), 'timeout'],
  ['a page instead of tokens', () => network.last('token').answer('<html>'), 'parsererror'],
  ['a busy server', () => network.last('token').answer('Busy', 503), 'error'],
  ['an answer without a token', () => network.last('token').answer({ expires_in: 3600 }), 'parsererror'],
])('%s while the token is renewed fails the requests and keeps the session', async (_what, end, heard) => {
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  await end();
  expect(events).toEqual([`a ${heard}`, 'a complete']);
  expect(client.getRefreshToken()).toBe('refresh');
});

test.each([401, 404])(
  'a proxy that refuses the renewal with %i counts as a missing connection',
  async (status) => {
    const error = vi.fn();
    client.call('read', '/a', null, { error });
    await network.last('/a').answer(EXPIRED, 401);
    await network.last('token').answer('<html>', status);
    // A 404 also leads to a ping/whattimeisit request, which gets the proxy's page as well.
    // network.answer waits until that request has been sent.
    if (status === 404) await network.answer('ping/whattimeisit', '<html>', status);
    // The caller sees status 0 instead of 401 or 404, which would mean a lost sign-in or a missing
    // record. The page doesn't come from the server itself, so the refresh token is kept.
    expect(error).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ status: 0, textStatus: 'error' }),
    );
    expect(client.getRefreshToken()).toBe('refresh');
  },
);

test.each([
  ['gives new tokens', { access_token: 'back again', refresh_token: 'refresh2' }, 200],
  ['refuses them', { error: 'invalid_grant' }, 400],
])('a renewal that %s after a new sign-in does not affect the new session', async (_what, answer, status) => {
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  // Kept in a variable because the sign-in sends another request to /token, which last('/token')
  // finds from then on. If the late refusal counted for the new session, it would delete the
  // tokens of max.
  const renewal = network.last('/token');
  client.login({ username: 'max', password: 'max' });
  await network.last('/token').answer({ access_token: 'of max', refresh_token: 'refresh of max' });
  await renewal.answer(answer, status);
  expect(events).toEqual(['a abort', 'a complete']);
  expect([client.getOAuthToken(), client.getRefreshToken()]).toEqual(['of max', 'refresh of max']);
});

test.each([401, 412, 500])(
  'a request that fails with status %i after the next user has signed in is neither repeated nor reported',
  async (status) => {
    send('a', 'update');
    client.resetAuth();
    client.login({ username: 'max', password: 'max' });
    await network.last('/token').answer({ access_token: 'of max', refresh_token: 'refresh of max' });
    // For 401, the tokens differ ('old' and 'of max'), which tryLater alone would take for a late
    // refusal. It would then send the former user's change with the token of max.
    await network.last('/a').answer(EXPIRED, status);
    expect(events).toEqual(['a abort', 'a complete']);
    expect(network.sent).toHaveLength(2);
  },
);

test('the next user gets no answers that were meant for the former one, whose changes still end', async () => {
  send('a');
  send('saved', 'update');
  client.pauseSession();
  expect(events).toEqual([]);
  client.takeTokens({ access_token: 'of max' });
  send('b');
  // Reading for the former user is aborted by now, but the change is still under way. Its caller
  // learns the result below, even though another session has begun.
  expect(events).toEqual(['a abort', 'a complete']);
  for (const name of ['saved', 'b']) await network.last(`/${name}`).answer({});
  expect(events.slice(2)).toEqual(['saved success', 'saved complete', 'b success', 'b complete']);
});

test('a server that loads the user too late does not get the requests of the previous user', async () => {
  client.setIdmSettings({ token_endpoint: 'https://id.example/token' });
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  await network.last().answer({ access_token: 'new' });
  client.takeTokens({ access_token: 'of max' });
  // The renewal is still waiting for this answer in openSession. Afterwards the session number no
  // longer matches the one noted at its start, so the request isn't repeated with the token of
  // max.
  await network.last('/me').answer({});
  expect(events).toEqual(['a abort', 'a complete']);
});

test('only requests whose token was refused are sent again', async () => {
  const aborted = send('aborted');
  const abortedInQueue = send('abortedInQueue');
  // Must be sent after the two requests above: last('/a') also matches /aborted and
  // /abortedInQueue, and takes the latest match.
  send('a');
  send('saved', 'create');
  await network.last('/a').answer(EXPIRED, 401);
  await network.last('/abortedInQueue').answer(EXPIRED, 401);
  await network.last('/saved').fail('timeout');
  aborted.abort();
  client.abortRequest(abortedInQueue.uid);
  expect(abortedInQueue.aborted).toBe(true);
  const ended = ['saved timeout', 'saved complete', 'aborted abort', 'aborted complete'];
  // Unlike a success, a failure or an abort completes at once, even while the token is being
  // renewed.
  expect(events).toEqual([...ended, 'abortedInQueue abort', 'abortedInQueue complete']);

  await network.last('/token').answer({ access_token: 'new' });
  // The first five entries are the four requests and the renewal. The timed-out creation isn't
  // repeated, since it wasn't refused because of its token.
  expect(network.log.slice(5)).toEqual(['GET /rest/v10/a?platform=mobile']);
});

test('a request with outdated hashes is sent again once the app has newer ones, and then no more', async () => {
  const outdated = { error: 'metadata_out_of_date' };
  send('a', 'update');
  send('b');
  send('failed', 'update');
  client.defaultErrorHandler = () => {
    client.isSyncDue = true;
  };
  await network.last('/b').answer(outdated, 412);
  // While a sync is due, reading is repeated without any hash, so it needn't wait for newer
  // metadata. A second refusal is then reported.
  expect(network.last('/b').headers).toEqual({ 'OAuth-Token': 'old' });
  await network.last('/b').answer(outdated, 412);
  expect(events).toEqual(['b metadata_out_of_date', 'b complete']);
  client.isSyncDue = false;
  // Plays the part of a finished sync. The client takes the hash from the store when it repeats
  // the request, so the change goes out with h2.
  keyValueStore.set('meta:hash', 'h2');
  // The server may have carried it out.
  await network.last('/failed').fail('timeout');
  await network.last('/a').answer(outdated, 412);
  expect(network.last('/a')).toMatchObject({ body: '{}', headers: { 'X-Metadata-Hash': 'h2' } });
  await network.last('/a').answer(outdated, 412);
  expect(events.slice(2)).toEqual([
    ...['failed timeout', 'failed complete'],
    ...['a metadata_out_of_date', 'a complete'],
  ]);
  // Three first attempts, plus one repetition each of b and a.
  expect(network.sent).toHaveLength(5);

  // The server would ignore values whose field it no longer has.
  send('c');
  send('d', 'update');
  // Now there is no newer hash to send. The change d is reported instead of repeated, while c only
  // reads and goes out again without the header.
  keyValueStore.cut('meta:hash');
  await network.last('/d').answer(outdated, 412);
  await network.last('/c').answer(outdated, 412);
  expect(events.slice(-2)).toEqual(['d metadata_out_of_date', 'd complete']);
  expect(network.last('/c').headers).not.toHaveProperty('X-Metadata-Hash');
  expect(network.sent).toHaveLength(8);
});

test('an extension renews the token, along with the requests that wait for a new one', async () => {
  const answer = { access_token: 'new' };
  const [success, error, complete] = [vi.fn(), vi.fn(), vi.fn()];
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  // Joins the renewal that is already running instead of sending a second one: in the end there
  // are three requests, namely a, the renewal and a again.
  client.login(null, { refresh: true }, { success, complete });
  await network.last('/token').answer(answer);
  expect(success).toHaveBeenCalledWith(answer, expect.anything());
  expect(network.last()).toMatchObject({
    url: '/rest/v10/a?platform=mobile',
    headers: { 'OAuth-Token': 'new' },
  });
  expect(network.sent).toHaveLength(3);

  client.login(null, { refresh: true }, { error, complete });
  await network.last('/token').fail('error');
  expect(error).toHaveBeenCalledTimes(1);
  expect(complete).toHaveBeenCalledTimes(2);
  expect(client.getOAuthToken()).toBe('new');
});

test('a new token that is refused as well ends the session instead of being renewed again', async () => {
  client.setRefreshTokenErrorCallback(() => events.push('sign-in lost'));
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  await network.last('/token').answer({ access_token: 'new' });
  // The refused token is the current one, so tryLater alone would start another renewal, and a
  // server that refuses each new token would cause an endless loop.
  await network.last('/a').answer(EXPIRED, 401);
  expect(events).toEqual(['a invalid_grant', 'a complete', 'sign-in lost']);
  expect(client.isAuthenticated()).toBe(false);
  expect(network.sent).toHaveLength(3);
});

test('a paused session waits for the next sign-in, or for a restart of the app', async () => {
  client.pauseSession();
  expect([client.isAuthenticated(), client.getRefreshToken()]).toEqual([false, null]);
  // The pause is noted in the first client's memory and not in the store, so a second client on
  // the same store finds the tokens again.
  const restarted = new RestClient({ http: network.http, keyValueStore });
  expect([restarted.getOAuthToken(), restarted.getRefreshToken()]).toEqual(['old', 'refresh']);

  client.login({ username: 'max', password: 'max' });
  await network.last('/token').answer({ access_token: 'of max' });
  // The refresh token is null because a sign-in removes the former tokens first. Saving alone
  // would keep the old one, as a renewal does when the answer has none.
  expect([client.getOAuthToken(), client.getRefreshToken()]).toEqual(['of max', null]);
});

test('without a refresh token, an expired access token is reported at once', async () => {
  client.resetAuth();
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  expect(events).toEqual(['a invalid_grant', 'a complete']);
  expect(network.sent).toHaveLength(1);
});

test('an identity service renews the token, and the server loads the user before other requests', async () => {
  client.setIdmSettings({ token_endpoint: 'https://id.example/token', clientId: 'app:1' });
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  expect(network.last()).toMatchObject({
    method: 'POST',
    url: 'https://id.example/token',
    headers: { Accept: 'application/json', 'Content-Type': 'application/x-www-form-urlencoded' },
    body: 'grant_type=refresh_token&client_id=app%3A1&refresh_token=refresh',
  });
  await network.last().answer({ access_token: 'new' });
  // The waiting request must not overtake this one: it is repeated only after openSession has
  // finished.
  expect(network.log.at(-1)).toBe('GET /rest/v10/me?platform=mobile');
  await network.last().answer({});
  expect(network.log.at(-1)).toBe('GET /rest/v10/a?platform=mobile');
});

test('no request hangs when the server refuses the new token of an identity service', async () => {
  client.setIdmSettings({ token_endpoint: 'https://id.example/token', clientId: 'app:1' });
  send('a');
  await network.last('/a').answer(EXPIRED, 401);
  await network.last().answer({ access_token: 'new' });
  // If this refusal were queued like others, nothing would go on: the queue is emptied after
  // openSession, which waits for this very request.
  await network.last('/me').answer(EXPIRED, 401);
  // openSession returns no result that tells of a failure, so the renewal goes on and repeats the
  // request. Its second refusal ends the session.
  await network.last('/a').answer(EXPIRED, 401);
  expect(events).toEqual(['a invalid_grant', 'a complete']);
  expect(client.isAuthenticated()).toBe(false);
});
