import { expect, it } from 'vitest';
import { startServer } from '../test-client.ts';

it('a bulk request answers all its parts in order, including failed ones', async () => {
  const data = { records: { Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }] }, links: {} };
  const server = await startServer({ data });
  const sally = await server.signIn('sally');
  const requests = [
    { url: '/v11_20/Accounts/bakery?fields=name', method: 'GET' },
    { url: '/v11_20/Accounts/bakery/link/maps', method: 'GET' },
    { url: 'v10/Accounts', type: 'POST', data: '{"name":"Upland Print"}' },
    { url: '/v10/Accounts', method: 'POST', data: '{' },
    { url: '/v10/bulk', method: 'POST', data: { requests: [] } },
    null,
    { url: '/v11_20/Accounts/count', method: 'GET', headers: { 'X-Metadata-Hash': 'old' } },
  ];
  const { body } = await sally.send('POST bulk', { body: { requests } });
  expect(body.map(({ status }: { status: number }) => status)).toEqual([200, 404, 200, 400, 422, 422, 412]);
  expect(body[0].contents.name).toBe('Harbour Bakery');
  expect(body[1].contents.error).toBe('not_found');
  expect((await sally.send('POST bulk', { body: { requests: [] } })).body).toEqual([]);

  await server.control.send('POST faults', {
    body: { path: 'Accounts/bakery', status: 500, body: { error: 'down' } },
  });
  const later = (await sally.send('POST bulk', { body: { requests: requests.slice(0, 2) } })).body;
  expect(later).toMatchObject([{ status: 500, contents: { error: 'down' } }, { status: 404 }]);
  await server.close();
});
