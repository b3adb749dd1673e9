/*
 * Tests the control interface from both sides: `server.control` changes the server, and the
 * signed-in client `sally` observes what a real client would notice. A new server with a single
 * account starts before each test and closes after it, so faults, fields and rights never carry
 * over. `rename` and `nameNow` are the usual probes: one writes to the account, the other reads
 * what was stored.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

let server: TestServer;
let sally: TestClient;

beforeEach(async () => {
  server = await startServer({
    data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} },
  });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

const rename = () => sally.send('PUT Accounts/bakery', { body: { name: 'Renamed' } });
const nameNow = async () => (await sally.send('GET Accounts/bakery')).body.name;

describe('a fault', () => {
  it('replaces the answer of the endpoint for the given number of requests', async () => {
    // The fault only fits PUT, so reading the name doesn't use it up. The first rename takes
    // `times` from 1 to 0, which removes the fault, and the second one succeeds.
    const fault = { method: 'PUT', path: 'Accounts/*', times: 1, status: 500, body: { error: 'broken' } };
    await server.control.send('POST faults', { body: fault });
    expect(await nameNow()).toBe('Bakery');
    expect(await rename()).toMatchObject({ status: 500, body: { error: 'broken' } });
    expect((await rename()).status).toBe(200);
  });

  it.each([
    ['before', 'Bakery'],
    ['after', 'Renamed'],
  ])('cuts the connection %s the request is processed', async (drop, name) => {
    // Without `times` the fault stays active, but `nameNow` still gets through because it sends a
    // GET.
    await server.control.send('POST faults', { body: { method: 'PUT', path: '*', drop } });
    // The client sees the same error in both cases. Only the stored name tells whether the request
    // was processed.
    await expect(rename()).rejects.toThrow('fetch failed');
    expect(await nameNow()).toBe(name);
  });

  it('delays an answer, or holds it back until the faults are removed', async () => {
    await server.control.send('POST faults', { body: { path: 'Accounts/bakery', times: 1, delay: 80 } });
    const start = performance.now();
    await nameNow();
    // Slightly less than the delay of 80, since timers and clocks may differ by a fraction.
    expect(performance.now() - start).toBeGreaterThan(75);

    await server.control.send('POST faults', { body: { path: 'Accounts/bakery', silent: true } });
    // Success and failure both count as an answer, so only a request that is still open lets the
    // timer win. Handling the failure also keeps a later rejection from going unhandled.
    const answered = await Promise.race([
      rename().then(
        () => true,
        () => false,
      ),
      new Promise((resolve) => setTimeout(resolve, 80, 'waiting')),
    ]);
    expect(answered).toBe('waiting');
    await server.control.send('DELETE faults');
    // The renaming that was held back must not have reached the account.
    expect(await nameNow()).toBe('Bakery');
  });

  it('is refused when it is invalid', async () => {
    expect((await server.control.send('POST faults', { body: { path: '*', drop: 'never' } })).status).toBe(
      422,
    );
  });
});

it('a reset restores the initial data and keeps users signed in', async () => {
  await rename();
  await server.control.send('POST reset');
  // Reads with the token from before the reset, so this also fails if the session is lost.
  expect(await nameNow()).toBe('Bakery');
});

it('the log lists the requests, without secrets', async () => {
  // The list below has to match in length, so the requests of the sign-in must be gone from the
  // log.
  await server.control.send('POST reset');
  await sally.send('POST me/password', { body: { password_to_verify: 'sally', note: 'kept' } });
  await server.anyone.send('GET Accounts', { query: { download_token: 'secret', max_num: 5 } });
  const { body } = await server.control.send('GET requests');
  // Query values are logged as text: the number 5 becomes '5'.
  expect(body).toMatchObject([
    { method: 'POST', path: '/rest/v11_20/me/password', body: { note: 'kept' } },
    { method: 'GET', query: { max_num: '5' } },
  ]);
  // The comparison above ignores additional members. Searching the whole text finds names of
  // secret members as well as their values.
  expect(JSON.stringify(body)).not.toMatch(/token|password_to_verify|secret/);
});

it('adds a field to a module, so that clients have to update their metadata', async () => {
  const metadata = async () => (await sally.send('GET metadata')).body;
  // These headers keep the hash from before the change. The same request therefore passes first
  // and gets 412 once the field exists.
  const headers = { 'X-Metadata-Hash': (await metadata())._hash };
  expect((await sally.send('GET Accounts/bakery', { headers })).status).toBe(200);

  const body = { module: 'Accounts', name: 'ovens_c', type: 'int', label: 'Ovens' };
  expect((await server.control.send('POST fields', { body })).status).toBe(200);
  expect((await sally.send('GET Accounts/bakery', { headers })).status).toBe(412);
  expect((await metadata()).modules.Accounts.fields.ovens_c).toMatchObject({ type: 'int' });
  // Sends no hash, so the outdated metadata doesn't stand in the way.
  const changed = await sally.send('PUT Accounts/bakery', { body: { ovens_c: 3 } });
  expect(changed.body).toMatchObject({ name: 'Bakery', ovens_c: 3 });
  // `fields` only names one field, yet the new one has to come back too, through the view.
  const query = { view: 'edit', fields: 'name' };
  expect((await sally.send('GET Accounts/bakery', { query })).body.ovens_c).toBe(3);

  const choice = { type: 'radioenum', options: 'case_priority_dom', required: true };
  await server.control.send('POST fields', { body: { module: 'Accounts', name: 'rank_c', ...choice } });
  expect((await metadata()).modules.Accounts.fields.rank_c).toMatchObject(choice);
  // A value outside the field's options is refused.
  expect((await sally.send('PUT Accounts/bakery', { body: { rank_c: 'P9' } })).status).toBe(422);
});

it('changes and removes fields, and removes modules', async () => {
  await server.control.send('PUT fields', { body: { module: 'Accounts', name: 'website', required: true } });
  expect((await sally.send('PUT Accounts/bakery', { body: { website: '' } })).status).toBe(422);
  await server.control.send('DELETE fields', { body: { module: 'Accounts', name: 'website' } });
  // The same empty website was refused while the field was required. Once the field is gone,
  // nothing checks it.
  expect((await sally.send('PUT Accounts/bakery', { body: { website: '' } })).status).toBe(200);
  await server.control.send('DELETE modules', { body: { module: 'Notes' } });
  expect((await sally.send('GET Notes')).status).toBe(404);
  const { modules } = (await sally.send('GET metadata')).body;
  // The field `notes` of Accounts has to disappear along with the module Notes.
  expect([modules.Notes, modules.Accounts.fields.website, modules.Accounts.fields.notes]).toEqual(
    Array(3).fill(undefined),
  );
});

it('changes the rights of a user, so that their clients have to fetch them again', async () => {
  const readRights = async () => (await sally.send('GET me')).body.current_user;
  // Works like the metadata hash, but covers the user's preferences and rights: 200 before the
  // change, 412 after it.
  const headers = { 'X-Userpref-Hash': (await readRights())._hash };
  expect((await sally.send('GET Accounts/bakery', { headers })).status).toBe(200);
  const body = { user: 'user-sally', acl: { Accounts: { edit: 'no' } } };
  await server.control.send('POST rights', { body });
  expect((await sally.send('GET Accounts/bakery', { headers })).status).toBe(412);
  expect((await readRights()).acl.Accounts).toMatchObject({ edit: 'no' });
});

it('changes settings, which clients get with the metadata', async () => {
  const readMetadata = async () => (await sally.send('GET metadata')).body;
  const { _hash, config } = await readMetadata();
  expect(config.offlineEnabled).toBe(true);
  await server.control.send('POST config', { body: { offlineEnabled: false } });
  const changed = await readMetadata();
  // A changed setting also has to change the hash, since clients compare it to notice outdated
  // metadata.
  expect([changed._hash === _hash, changed.config.offlineEnabled]).toEqual([false, false]);
});

it('keeps the crash reports of clients', async () => {
  // An envelope with its own header, then pairs of a type and its content. Only the line after
  // `type: 'event'` is kept, so "Boom" stays and the content of the session is left out.
  const lines = [
    { event_id: '1' },
    { type: 'event' },
    { message: 'Boom' },
    { type: 'session' },
    { init: true },
  ];
  const body = lines.map((line) => JSON.stringify(line)).join('\n');
  await server.control.send('POST api/1/envelope/', { query: { sentry_key: 'key' }, body });
  expect((await server.control.send('GET crashes')).body).toEqual([{ message: 'Boom' }]);
});
