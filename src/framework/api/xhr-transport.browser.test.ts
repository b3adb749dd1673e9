import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { type HttpExchange, HttpLayer, type HttpOutcome, type HttpParameters } from './http-layer';

const http = new HttpLayer();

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

test('a request that takes too long ends with "timeout"', async () => {
  const slow = { offline: false, latency: 10_000, downloadThroughput: -1, uploadThroughput: -1 };
  await cdp().send('Network.enable');
  await cdp().send('Network.emulateNetworkConditions', slow);
  const [outcome, response] = await send({ timeout: 50 });
  await cdp().send('Network.emulateNetworkConditions', { ...slow, latency: 0 });
  expect([outcome.textStatus, response.status]).toEqual(['timeout', 0]);
});
