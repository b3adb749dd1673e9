import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { HttpLayer, type HttpOutcome } from './http-layer';
import { type RequestEvent, requestEvents } from './request-events';
import { RestClient } from './rest-client';
import { FakeNetwork } from './test-network';

let network: FakeNetwork;

beforeEach(() => {
  network = new FakeNetwork();
  Object.assign(app, { config: { maxHttpCacheAge: 10 }, offline: undefined });
});
afterEach(() => vi.useRealTimers());

function send(type: string, url = '/a?b=1', http = network.http, options = {}): Promise<HttpOutcome> {
  return new Promise((resolve) =>
    http.send({ type, url, headers: {}, dataType: 'json', ...options }, resolve),
  );
}

const NO_JSON: HttpOutcome = { textStatus: 'parsererror', errorThrown: 'The answer is no JSON' };

test.each<[what: string, method: string, status: number, body: string, outcome: HttpOutcome]>([
  ['JSON', 'GET', 200, '{"a":1}', { textStatus: 'success', answer: { a: 1 } }],
  ['nothing', 'GET', 204, '', { textStatus: 'success', answer: undefined }],
  ['an empty answer to a deletion', 'DELETE', 200, '', { textStatus: 'success', answer: undefined }],
  ['an empty answer to a change', 'PUT', 200, '', NO_JSON],
  ['a page instead of JSON', 'GET', 200, '<html>', NO_JSON],
  ['a failure', 'GET', 500, '{"error":"fatal"}', { textStatus: 'error', errorThrown: '' }],
])('reads %s', async (_what, method, status, body, outcome) => {
  const end = send(method);
  network.last().answer(body, status);
  expect(await end).toEqual(outcome);
});

test('an answer that nobody reads may be empty, but not a page instead of JSON', async () => {
  for (const [body, textStatus] of Object.entries({ '': 'success', '<html>': 'parsererror' })) {
    const end = send('POST', '/a', network.http, { ignoresAnswer: true });
    network.last().answer(body);
    expect(await end).toMatchObject({ textStatus });
  }
});

test('a request with an invalid URL, or made while the user stays offline, fails without being sent', async () => {
  const http = new HttpLayer(() => {
    throw new SyntaxError('Invalid URL');
  });
  expect(await send('GET', 'http://[crm', http)).toMatchObject({ textStatus: 'error' });

  Object.assign(app, { offline: { explicitlyOffline: true } });
  const client = new RestClient({ http: network.http });
  await expect(client.callAsync('create', '/a', {})).rejects.toMatchObject({
    textStatus: 'abort',
    status: 0,
  });
  expect(network.sent).toEqual([]);
});

test('reads bypass caches while these may hold answers from before a write', async () => {
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] });
  const sendAt = async (second: number, method: string, url?: string, maxAge = '') => {
    vi.setSystemTime(second * 1000);
    send(method, url);
    await network.last().answer({}, 200, { 'Cache-Control': maxAge });
    return network.last().url;
  };
  await sendAt(1, 'GET', '/a', 'private, Max-Age=3600');
  await sendAt(2, 'POST', '/rest/v10/bulk?platform=mobile');
  expect(await sendAt(3, 'GET')).toBe('/a?b=1');
  await sendAt(4, 'PUT');
  expect(await sendAt(5, 'GET', '/a')).toBe('/a?tarvo_timestamp=5000');
  expect(await sendAt(10, 'GET')).toBe('/a?b=1&tarvo_timestamp=10000');
  expect(await sendAt(11, 'GET')).toBe('/a?b=1');
});

test('every request fires events on the document', async () => {
  const heard: string[] = [];
  const note = (event: Event) => {
    const { detail } = event as RequestEvent; // these events have no other members
    heard.push(`${event.type} ${detail?.response.status ?? ''}`);
  };
  for (const name of ['ajaxStart', 'ajaxSend', 'ajaxSuccess', 'ajaxError', 'ajaxComplete', 'ajaxStop']) {
    requestEvents.addEventListener(name, note);
  }
  send('GET', '/a');
  send('GET', '/b');
  await network.last('/b').answer({}, 404);
  await network.last('/a').answer({});
  const busy = ['ajaxStart ', 'ajaxSend 0', 'ajaxSend 0', 'ajaxError 404', 'ajaxComplete 404'];
  expect(heard).toEqual([...busy, 'ajaxSuccess 200', 'ajaxComplete 200', 'ajaxStop ']);
});
