/*
 * Sends malformed and hostile-looking requests to a real server over HTTP and checks that each
 * gets a fitting status, that no shared object changes and that the server keeps answering. All
 * tests use one server and one signed-in client, so damage done by one test can show up in a later
 * one.
 */
import { connect } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from './test-client.ts';

let server: TestServer;
let max: TestClient;

beforeAll(async () => {
  server = await startServer({
    data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} },
  });
  max = await server.signIn('max');
});
afterAll(() => server.close());

// `send` appends "?" and the encoded query even when that is empty. The "&" at the end of the
// addresses with a query keeps this "?" out of the last value: "offset=-20&?" still has the offset
// -20. String bodies go out unchanged, which lets the broken JSON through; other bodies are
// converted to JSON first.
it.each<[name: string, line: string, body: unknown, status: number]>([
  ['broken JSON', 'POST Accounts', '{"name":', 400],
  ['a list for a record', 'PUT Accounts/bakery', [1], 400],
  ['a number for a record', 'POST Accounts', 7, 400],
  ['an unknown method', 'PATCH Accounts/bakery', {}, 404],
  ['an unknown module', 'GET Shoes', undefined, 404],
  ['a name of every object for a module', 'GET constructor/count', undefined, 404],
  ['a name of every object for a field', 'GET Accounts/enum/__proto__', undefined, 404],
  ['an unknown record', 'GET Accounts/..%2F..%2Fetc', undefined, 404],
  ['a broken address', 'GET Accounts/%E0%A4%A', undefined, 400],
  ['a negative offset', 'GET Accounts?offset=-20&', undefined, 422],
  ['a word for an offset', 'GET Accounts?offset=next&', undefined, 422],
  ['a list for an offset', 'GET Accounts?offset[]=1&offset[]=2&', undefined, 422],
  ['a query without end', `GET Accounts?filter${'[a]'.repeat(2000)}=1&`, undefined, 422],
  ['an unknown field to sort by', 'GET Accounts?order_by=__proto__:asc&', undefined, 422],
  ['a half-written bracket', 'GET Accounts?filter[0=1&[]=2&]=3&', undefined, 200],
  ['a bulk request without requests', 'POST bulk', { requests: 'all' }, 422],
])('%s gets a clear answer', async (_name, line, body, status) => {
  const answer = await max.send(line, { body });
  expect(answer.status).toBe(status);
  // The half-written bracket is the one row that succeeds, so it has no error to describe.
  if (status !== 200)
    expect(answer.body).toMatchObject({ error: expect.any(String), error_message: expect.any(String) });
});

it('members with names like "__proto__" do not change other objects', async () => {
  // Written as text because `__proto__` in an object literal would set the prototype, and
  // `JSON.stringify` would then leave it out.
  const body = '{"name":"Odd","__proto__":{"deleted":true},"constructor":{"prototype":{"deleted":true}}}';
  expect((await max.send('POST Accounts', { body })).status).toBe(200);
  expect((await max.send('GET Accounts?filter[__proto__][deleted]=1&')).status).toBe(422);
  // The server runs in the process of this test, so both share `Object.prototype`.
  expect(Object.hasOwn(Object.prototype, 'deleted')).toBe(false);
  expect((await max.send('GET Accounts/bakery')).body).not.toHaveProperty('deleted');
});

it('the server keeps running when a client disconnects during a request', async () => {
  const { port } = new URL(server.url);
  const socket = connect(Number(port), '127.0.0.1');
  // Announces 100 bytes but sends 7, so the server is still waiting for the rest of the body when
  // the connection ends.
  socket.write('POST /rest/v10/Accounts HTTP/1.1\r\nHost: x\r\nContent-Length: 100\r\n\r\n{"name"');
  // Gives the request time to arrive before the socket is destroyed.
  await new Promise((resolve) => setTimeout(resolve, 20));
  socket.destroy();
  expect((await max.send('GET ping')).status).toBe(200);
});

it('requests for other addresses are passed on', async () => {
  expect((await fetch(`${server.url}/index.html`)).status).toBe(404);
  expect((await fetch(`${server.url}/rest/`)).status).toBe(404);
});
