/*
 * Sends requests from a real browser, because the time limit and the events that end a request
 * come from its XMLHttpRequest. The first three tests go through the HTTP layer and compare the
 * outcome with the state of the exchange. The last one calls the transport directly, on a slowed
 * network.
 */
import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { type HttpExchange, HttpLayer, type HttpOutcome, type HttpParameters } from './http-layer';
import { sendByXhr } from './xhr-transport';

const http = new HttpLayer();

/**
 * `exchange` can only be read once `http.send` has returned, so the layer must not report an
 * outcome before that, even for a URL that can't be opened.
 */
function send(parameters: Partial<HttpParameters>, onSent?: (exchange: HttpExchange) => void) {
  return new Promise<[HttpOutcome, HttpExchange]>((resolve) => {
    const request = { url: '/package.json', headers: {}, dataType: 'json', ...parameters };
    const exchange = http.send(request, (outcome) => resolve([outcome, exchange]));
    onSent?.(exchange);
  });
}

test('a request returns the response with its status, headers and final URL', async () => {
  const address = URL.createObjectURL(new Blob(['{"name":"Ann"}'], { type: 'application/json' }));
  const [outcome, response] = await send({ url: address });
  expect(outcome).toEqual({ textStatus: 'success', answer: { name: 'Ann' } });
  expect([response.status, response.responseURL]).toEqual([200, address]);
  expect(response.getResponseHeader('Content-Type')).toBe('application/json');
});

test.each<
  [textStatus: string, parameters: Partial<HttpParameters>, onSent?: (exchange: HttpExchange) => void]
>([
  ['abort', {}, (exchange) => exchange.abort()],
  ['error', { url: 'http://127.0.0.1:1/' }],
  ['error', { url: 'http://[crm' }],
])('a request that fails ends with "%s"', async (textStatus, parameters, onSent) => {
  const [outcome, response] = await send(parameters, onSent);
  expect([outcome.textStatus, response.status]).toEqual([textStatus, 0]);
});

test('a slow answer may take longer than the time limit, but silence ends as "timeout"', async () => {
  const url = '/_servers/slow/rest/v11_20/metadata/public';
  const answerWithPauses = async (pause: number) => {
    await fetch('/_servers/slow/_sample/reset', { method: 'POST' });
    const body = JSON.stringify({ path: 'metadata/public', pause });
    await fetch('/_servers/slow/_sample/faults', { method: 'POST', body });
    const [{ textStatus }, { status }] = await send({ url, timeout: 1500 });
    return [textStatus, status];
  };
  // Progress events keep moving the limit during short pauses, while the long pause lets 1500 ms
  // pass without one.
  expect(await answerWithPauses(200)).toEqual(['success', 200]);
  expect(await answerWithPauses(1_000_000)).toEqual(['timeout', 0]);
});

/**
 * At 40,000 bytes per second, this takes about 3 seconds to send, twice the limit. As a text it
 * also exceeds the 20,000 characters above which the transport listens to upload progress; a form
 * gets that listener at any length.
 */
const long = 'a'.repeat(120_000);
const file = new FormData();
file.append('file', new Blob([long]), 'photo.jpg');

test.each([
  ['text', JSON.stringify({ text: long })],
  ['file', file],
])('a long %s may take longer to send than the time limit', async (_what, body) => {
  const network = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 40_000 };
  await cdp().send('Network.enable');
  await cdp().send('Network.emulateNetworkConditions', network);
  const url = '/_servers/slow/rest/v11_20/ping';
  const status = await new Promise((resolve) => {
    const request = { method: 'POST', url, headers: {}, body, timeout: 1500 };
    const exchange = sendByXhr(request, () => resolve(exchange.status));
  });
  // Lifts the throttling before the check, so that a failed expectation doesn't leave the network
  // slow.
  await cdp().send('Network.emulateNetworkConditions', { ...network, uploadThroughput: -1 });
  // An answer from the server shows that the upload wasn't cut off; a timeout would leave the
  // status at 0.
  expect(status).toBe(401);
});
